/** Texts of the capsule, the quick notes window. */
export const capsule: Record<string, string> = {
  插入失败: 'The text could not be inserted.',
  '未登录，无法打开笔记': 'Sign in to open your notes.',
  未找到拖入目标: 'Nothing here takes the note.',
  文本补入失败: 'The text could not be inserted here.',
  附件粘贴失败: 'The attachments could not be inserted here.',
  没有可拖出的附件文件: 'The attachments of this note are missing on the disk.',
  '拖拽数据尚未准备好，请重试': 'The note was not ready yet. Please try again.',
  系统拖拽不可用: 'Notes cannot be dragged out on this desktop. Press Enter to insert one.',
  笔记不存在: 'This note no longer exists.',
  当前没有可插入目标: 'Put the cursor where the note should go, then try again.',
  这条笔记没有可插入的文字: 'This note has no text to insert.',
  '插入失败，目标应用可能已切换':
    'The note could not be inserted. You may have switched to another application.',
  暂无笔记: 'No notes yet',
  '用「存为笔记」的按键结束听写，或从识别历史中转存':
    'End a dictation with the key for “Save as note”, or turn one from your history into a note.',
  关闭快速笔记列表: 'Close quick notes',
  改颜色: 'Change color',
  在笔记中打开: 'Open in notes',
}
