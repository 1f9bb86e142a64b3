/** Short texts that several features show. */
export const common: Record<string, string> = {
  保存: 'Save',
  取消: 'Cancel',
  复制: 'Copy',
  粘贴: 'Paste',
  剪切: 'Cut',
  撤销: 'Undo',
  重做: 'Redo',
  全选: 'Select All',
  关闭窗口: 'Close window',
  '错误：': 'Error: ',
  '出错了，请重试。': 'Something went wrong. Try again.',
  '出错了，请重试': 'Something went wrong. Try again.',
  字: ' characters',
  '{{count}} 字': '{{count}} characters',
  '{{count}} 条': '{{count}} items',
  '{{count}} 个文件': '{{count}} files',
  '{{n}} 天前': '{{n}} days ago',
  '{{n}} 小时前': '{{n}} hours ago',
  '{{n}} 分钟前': '{{n}} minutes ago',
  '退出 Nuvra': 'Quit Nuvra',
  'Nuvra 无法启动': 'Nuvra cannot start',
  '显示窗口的浏览器多次意外退出。': 'The browser that shows its windows keeps ending unexpectedly.',
  '磁盘已满。请腾出一些空间，然后重新启动。\n\n{{folder}}':
    'The disk is full. Free some space, then start again.\n\n{{folder}}',
  'Nuvra 无法写入它的数据文件夹。\n\n{{folder}}':
    'Nuvra cannot write to the folder of its data.\n\n{{folder}}',
  无法打开本地数据: 'Your data cannot be opened',
  'Nuvra 无法打开数据文件，即将退出。文件没有被改动。\n\n{{file}}':
    'Nuvra cannot open its data file and has to quit. The file was left as it is.\n\n{{file}}',
  'Nuvra 的数据库组件无法在这台电脑上加载，即将退出。你的数据没有被改动。请重新安装 Nuvra。\n\n{{file}}':
    'The database component of Nuvra cannot be loaded on this computer, so it has to quit. Your data was left as it is. Please install Nuvra again.\n\n{{file}}',
  数据文件已损坏: 'Your data file was damaged',
  'Nuvra 的数据文件已损坏，部分内容可能缺失。能读取的内容都已恢复：{{notes}} 篇笔记，{{historyEntries}} 条听写记录。\n\n损坏的文件保留在这里：\n{{damagedFile}}':
    'The data file of Nuvra was damaged, and some of it may be missing. All that could be read is back: {{notes}} notes and {{historyEntries}} dictations.\n\nThe damaged file is kept here:\n{{damagedFile}}',
  更新未能安装: 'The update could not be installed',
}
