/** Short texts that several features show. */
export const common: Record<string, string> = {
  保存: 'Save',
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
}
