/** The panel with the latest notes, in any application. */
export const capsule: Record<string, string> = {
  '未登录，无法打开笔记': 'Sign in to open your notes.',
  当前没有可插入目标: 'No insert target available',
  '插入失败，目标应用可能已切换':
    'The note could not be inserted. You may have switched to another application.',
}
