export const attachments: Record<string, string> = {
  未命名附件: 'Untitled attachment',
  删除附件: 'Delete Attachment',
  打开附件失败: 'Failed to open attachment.',
}
