import { type ResolvedUiLanguage, translateUiText } from '#shared/i18n/translate'

/** First note of a new user, which explains what notes are for and which Markdown the editor understands. */
export function buildWelcomeNoteHtml(language: ResolvedUiLanguage): string {
  const t = (text: string) => translateUiText(language, text)
  const separator = language === 'zh' ? '：' : ': '
  const feature = (label: string, sentence: string) =>
    `<li><strong>${label}</strong>${separator}${sentence}</li>`
  const paragraphs = (texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')

  return [
    `<h1>${t('欢迎使用笔记')}</h1>`,
    `<p>${t('用左方向键结束听写，你说的内容就会存成一篇笔记。')}</p>`,
    `<h2>${t('核心功能')}</h2>`,
    '<ul>',
    feature(t('语音录入'), t('按语音输入键，说话，再按左方向键（默认），在任何应用里都可以。')),
    feature(
      t('快速笔记'),
      t('按右 Shift 键（默认，Wayland 上是 Ctrl+Alt+空格），最近的笔记就出现在屏幕边上。'),
    ),
    feature(t('AI 结构化'), t('点击「AI 整理笔记」，AI 会帮你整理内容。')),
    feature(t('导出'), t('可导出为 TXT、Markdown 或 PDF。')),
    '</ul>',
    `<h2>${t('支持的 Markdown 语法')}</h2>`,
    `<p>${t('编辑器会在输入时即时呈现 Markdown 格式。')}</p>`,
    `<h3>${t('标题')}</h3>`,
    paragraphs([
      t('输入 <code>#</code> + 空格 → 一级标题'),
      t('输入 <code>##</code> + 空格 → 二级标题'),
      t('输入 <code>###</code> + 空格 → 三级标题'),
    ]),
    `<h3>${t('列表')}</h3>`,
    paragraphs([
      t('输入 <code>-</code> + 空格 → 无序列表'),
      t('输入 <code>1.</code> + 空格 → 有序列表'),
      t('输入 <code>- [ ]</code> + 空格 → 任务列表'),
    ]),
    `<h3>${t('文字样式')}</h3>`,
    paragraphs([
      t('<code>**文字**</code> → <strong>粗体</strong>'),
      t('<code>*文字*</code> → <em>斜体</em>'),
      t('<code>~~文字~~</code> → <s>删除线</s>'),
    ]),
    `<h3>${t('其他')}</h3>`,
    paragraphs([
      t('输入 <code>&gt;</code> + 空格 → 引用块'),
      t('输入 <code>```</code> → 代码块，后面可以加语言名称'),
      t('输入 <code>| 甲 | 乙 |</code> → 表格'),
      t('输入 <code>[文字](网址)</code> → 链接'),
      t('输入 <code>---</code> → 分割线'),
    ]),
    `<blockquote><p>${t('试着编辑这篇笔记，体验一下 Markdown 吧。')}</p></blockquote>`,
  ].join('')
}
