import type { Translate } from '#shared/i18n/translate'
import type { ToastControls } from '../../widgets/toasts'
import { useDismissal } from '../../widgets/useDismissal'
import './markdown-syntax-help.css'

const SYNTAX = [
  ['#', '标题'],
  ['**', '加粗'],
  ['-', '列表'],
  ['##', '二级标题'],
  ['*', '斜体'],
  ['1.', '有序列表'],
  ['###', '三级标题'],
  ['~~', '删除线'],
  ['>', '引用块'],
  ['---', '分割线'],
  ['```js', '代码块'],
  ['- [ ]', '任务列表'],
  ['| a |', '表格'],
  ['[文](url)', '链接'],
  ['####', '四级标题'],
  ['![图](url)', '图片'],
] as const

export function showMarkdownSyntaxHelp(toast: Pick<ToastControls, 'show' | 'dismiss'>, t: Translate): void {
  const id = toast.show(t('支持的 Markdown 语法'), {
    subtitle: <SyntaxTable t={t} onEscape={() => toast.dismiss(id)} />,
    icon: null,
    closable: true,
    autoDismiss: false,
  })
}

function SyntaxTable({ t, onEscape }: { t: Translate; onEscape: () => void }) {
  // The note behind it stays open, and somebody may write in it meanwhile.
  useDismissal(true, [], { onEscape, onPressOutside: () => {} })
  return (
    <span className="markdown-syntax-help">
      {SYNTAX.map(([sample, name]) => (
        <span key={sample}>
          <code>{t(sample)}</code> {t(name)}
        </span>
      ))}
    </span>
  )
}
