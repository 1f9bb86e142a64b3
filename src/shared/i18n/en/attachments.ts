/**
 * Gives the English for choosing, saving, exporting, importing, deleting and opening attachments.
 * The Chinese text is the key, so changing a character there without changing it here leaves the
 * text without its English entry. The failures are worded by cause: a file that is gone, no
 * application for it, or a place that can't be written to. Keep them apart, since each tells the
 * user something different to do.
 */
export const attachments: Record<string, string> = {
  选择附件: 'Choose attachment',
  保存附件: 'Save attachment',
  导出笔记: 'Export note',
  导出记录: 'Export record',
  '导入 Markdown': 'Import Markdown',
  未命名附件: 'Untitled attachment',
  删除附件: 'Delete attachment',
  打开附件失败: 'Failed to open attachment.',
  这个文件已经不在了: 'The file is gone.',
  没有应用能打开这个文件: 'No application can open this file.',
  无法保存到所选位置: 'It could not be saved there.',
}
