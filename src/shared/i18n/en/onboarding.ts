/** What a new user sees before the first dictation. */
export const onboarding: Record<string, string> = {
  周会纪要: 'Weekly sync',
  本周待办: 'This week',
  首页文案定稿: 'Finalize homepage copy',
  '新版安装包发 Windows 测试': 'Send the new build to Windows QA',
  下午三点和设计组过一下引导页: 'Review onboarding with design at 3',
}
