/**
 * Gives the English for editing, filtering and importing the terms that dictation should
 * recognise. Different keys may share one English text, as 启用 and 已启用 both do with 'Active', so a
 * change to one usually belongs in the other. The size of the dictionary comes in through a
 * placeholder, but the 2 MB for a file is written out and has to follow the real check. With 8
 * added and 2 skipped, an import reads “8 imported, 2 duplicate or invalid skipped.” Fragments
 * such as 'of {{count}}' stay in lower case because they continue other text. Quotation marks
 * inside keys, 「」 or straight ones, are part of the match.
 */
export const dictionary: Record<string, string> = {
  '添加人名、产品名或专业术语，听写时优先准确识别。':
    'Add names, products and terms, and dictation will spell them right.',
  自定义词典: 'Custom dictionary',
  '已启用 {{enabled}} / {{total}}': '{{enabled}} / {{total}} active',

  '添加热词或专有名词，按回车确认': 'Add a name or a term, then press Enter',
  清空输入: 'Clear input',
  '直接输入正确词条，无需使用「=>」': 'Enter just the correct term, without “=>”.',
  词条不能为空或包含非法字符: 'A term can’t be empty or contain special characters.',
  '已达到词典上限（{{max}} 条）': 'The dictionary is full ({{max}} terms).',
  '「{{word}}」已在词典中': '“{{word}}” is in the dictionary already.',
  '已重新启用「{{word}}」': '“{{word}}” is active again.',

  词条筛选: 'Filter terms',
  已启用: 'Active',
  已停用: 'Paused',
  '搜索词条…': 'Search terms…',
  还没有自定义词条: 'No custom terms yet',
  '未找到包含「{{query}}」的词条': 'No terms contain “{{query}}”',
  当前筛选条件下没有词条: 'No terms match this filter',
  '添加「{{word}}」': 'Add “{{word}}”',
  清除筛选: 'Clear filters',
  查看全部: 'Show all',

  双击编辑: 'Double-click to edit',
  启用: 'Active',
  '停用后，你的其他电脑上会删除该词条': 'Pausing deletes it on your other computers',
  词条已存在: 'This term is in the dictionary already.',
  '已删除「{{word}}」': 'Deleted “{{word}}”',

  导入词典: 'Import dictionary',
  导入系统词典: 'Import system dictionary',
  '每行一个词条，支持粘贴文本、拖拽或选择 .txt / .csv 文件。':
    'One term per line. Paste text, or drop or choose a .txt or .csv file.',
  松开即可导入词条文件: 'Drop file to import terms',
  '例如：': 'For example:',
  选择文件: 'Choose file',
  '导入中...': 'Importing…',
  '可导入 {{count}} 个新词条': '{{count}} new terms to import',
  没有可导入的新词条: 'No new terms to import',
  '跳过 {{count}} 个重复或无效': '{{count}} duplicate or invalid skipped',
  '词条已存在，无需重复导入': 'The dictionary has these terms already.',
  '已导入 {{added}} 个词条，已达到上限（{{max}} 条）':
    '{{added}} imported. The dictionary is full now ({{max}} terms).',
  系统词典中没有找到词条: 'The system dictionary has no terms.',
  '文件过大，请选择 2 MB 以内的 .txt 或 .csv 文件':
    'The file is too large. Choose a .txt or .csv file of up to 2 MB.',
  '导入失败：{{msg}}': 'Import failed: {{msg}}',
  '需要授权"自动化"权限：系统设置 > 隐私与安全性 > 自动化':
    'Allow “Automation” first: System Settings > Privacy & Security > Automation',

  通讯录姓名: 'Contacts',
  导入通讯录: 'Import contacts',
  '读取中...': 'Reading…',
  重新导入: 'Import again',
  '上次更新于 {{time}}': 'last updated at {{time}}',
  管理通讯录: 'Manage contacts',
  管理名单: 'Manage names',
  '等 {{count}} 人': 'of {{count}}',
  '搜索某人以移出词库...': 'Search for someone to remove…',
  '删除 {{name}}': 'Remove {{name}}',
  确认清空: 'Yes, empty',
  词库已清空: 'The names were removed.',
  通讯录为空: 'No contacts',
  '通讯录中没有新姓名（{{excluded}} 个此前已手动移除）':
    'No new names in your contacts ({{excluded}} previously removed).',

  '已导入 {{count}} 个词条': 'Imported {{count}} terms.',
  '已导入 {{added}} 个词条，跳过 {{skipped}} 个重复或无效项':
    '{{added}} imported, {{skipped}} duplicate or invalid skipped.',
  '已导入 {{count}} 个姓名': '{{count}} names imported',
  '已导入 {{count}} 个联系人': '{{count}} contacts imported',
  '已导入 {{count}} 个联系人姓名': 'Imported {{count}} contact names.',
  '已导入 {{count}} 个联系人姓名（{{excluded}} 个此前已移除，未导入）':
    'Imported {{count}} contact names ({{excluded}} previously removed, skipped).',
  '文件不是 UTF-8 编码的文本': 'The file is not UTF-8 text.',
  '还有 {{count}} 个姓名未展示...': '{{count}} more names hidden…',
}
