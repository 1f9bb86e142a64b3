export const attachments: Record<string, string> = {
  选择附件: 'Choose attachment',
  保存附件: 'Save Attachment',
  '导入 Markdown': 'Import Markdown',
  未命名附件: 'Untitled attachment',
}
