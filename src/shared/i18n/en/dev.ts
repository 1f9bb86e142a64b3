export const dev: Record<string, string> = {
  '已注入 {{count}} 个测试姓名': 'Injected {{count}} mock names.',
}
