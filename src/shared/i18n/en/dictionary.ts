export const dictionary: Record<string, string> = {
  '已导入 {{count}} 个词条': 'Imported {{count}} terms.',
  '已导入 {{added}} 个词条，跳过 {{skipped}} 个重复或无效项':
    'Imported {{added}} terms ({{skipped}} duplicate or invalid skipped).',
  '已导入 {{count}} 个姓名': '{{count}} names imported',
  '已导入 {{count}} 个联系人': '{{count}} contacts imported',
  '已导入 {{count}} 个联系人姓名': 'Imported {{count}} contact names.',
  '已导入 {{count}} 个联系人姓名（{{excluded}} 个此前已移除，未导入）':
    'Imported {{count}} contact names ({{excluded}} previously removed, skipped).',
  '文件不是 UTF-8 编码的文本': 'The file is not UTF-8 text.',
  '还有 {{count}} 个姓名未展示...': '{{count}} more names hidden…',
}
