/**
 * Gives the English for the debug tools; the count is filled in when the text is shown, so 20
 * gives “Injected 20 mock names.”
 */
export const dev: Record<string, string> = {
  调试: 'Debug',
  请先结束听写: 'Finish your dictation first',
  置顶窗口: 'Keep this window above the others',
  '已注入 {{count}} 个测试姓名': 'Injected {{count}} mock names.',
}
