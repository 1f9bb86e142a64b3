/** Texts of the about tab and the release notes. */
export const updates: Record<string, string> = {
  版本: 'Version',
  检查更新: 'Check for updates',
  '检查中…': 'Checking…',
  已是最新: 'Up to date',
  有可用更新: 'Update available',
  下载中: 'Downloading',
  '准备中…': 'Preparing…',
  重试检查: 'Check again',

  相关链接: 'Links',
  官网: 'Website',
  'Nuvra 是什么。': 'What Nuvra is.',
  更新日志: 'Changelog',
  '本版本及历史版本的变更。': 'Changes in this and earlier versions.',
  开源软件声明: 'Open source notices',
  'Nuvra 使用的开源组件与许可证。': 'Open-source components and licenses used by Nuvra.',
  联系我们: 'Contact us',
  '问题、Bug 反馈与建议：{{email}}': 'Questions, bug reports and ideas: {{email}}',
  发邮件: 'Email us',
  查看: 'View',
  '{{maker}} 是一家 AI 产品工作室。': '{{maker}} is an AI product studio.',
  '© {{year}} {{maker}} 保留所有权利。': '© {{year}} {{maker}}. All rights reserved.',

  'Nuvra 反馈': 'Nuvra feedback',
  '想反馈什么？': 'What would you like to share?',
  最近的错误: 'Recent errors',
  '复现步骤（如果是问题）：': 'Steps to reproduce (for bugs):',

  '感谢所有开源项目与贡献者。': 'Thanks to all open-source projects and contributors.',
  关闭开源软件声明: 'Close open-source notices',
  'Nuvra 使用了以下开源软件，感谢所有贡献者。':
    'Nuvra uses the open-source software below. Thanks to everyone who contributes to it.',
  '各组件的权利归其作者所有，并适用各自的原始许可证。':
    'Each component belongs to its authors and stays under its own license.',
  '具体授权以各组件随附的许可证为准。': 'For the full terms, see the license that comes with each component.',

  更新说明: 'What’s new',
  在浏览器中打开: 'Open in browser',
  '版本 {{version}}': 'Version {{version}}',
  无法加载更新说明: 'Couldn’t load release notes',
  查看完整更新日志: 'View full release notes',
  知道了: 'Got it',
  历史版本: 'Earlier versions',
}
