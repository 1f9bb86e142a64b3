/**
 * Gives the English for adding, importing, counting and deleting phrases. Announcing and reporting
 * an addition are separate keys, 将添加 before it and 已添加 after it: with 5 they read “5 phrases will
 * be added” and “Added 5 phrases”. The last entry is about a limit of the account and names no
 * number, so it stays true if that limit changes.
 */
export const phrases: Record<string, string> = {
  '将添加 {{count}} 条常用语': '{{count}} phrases will be added',
  '已添加 {{count}} 条常用语': 'Added {{count}} phrases',
  '已删除 {{count}} 条常用语': 'Deleted {{count}} phrases',
  '删除选中的 {{count}} 条常用语？': 'Delete {{count}} selected phrases?',
  '已导入 {{count}} 条文本替换': 'Imported {{count}} text replacements',
  '共 {{count}} 条常用语': '{{count}} phrases',
  云端常用语或分组数量已达上限: 'Your account holds no more phrases or groups',
}
