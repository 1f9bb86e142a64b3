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
  更新未能安装: 'The update could not be installed',
}
