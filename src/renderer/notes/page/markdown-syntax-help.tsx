import { useEffect, useRef } from 'react'
import type { Translate } from '#shared/i18n/translate'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { useDismissal } from '../../widgets/useDismissal'
import './markdown-syntax-help.css'

/** Examples of Markdown with the names of their formats as translation keys, column by column. */
const SYNTAX = [
  ['#', '一级标题'],
  ['##', '二级标题'],
  ['###', '三级标题'],
  ['####', '四级标题'],
  ['---', '分割线'],
  ['| a |', '表格'],
  ['**', '加粗'],
  ['*', '斜体'],
  ['~~', '删除线'],
  ['```js', '代码块'],
  ['[文](url)', '链接'],
  ['![图](url)', '图片'],
  ['-', '无序列表'],
  ['1.', '有序列表'],
  ['- [ ]', '任务列表'],
  ['>', '引用块'],
] as const

/** Returns a function that shows the Markdown syntax in a toast, until the user closes it or the note. */
export function useMarkdownSyntaxHelp(): () => void {
  const { t } = useI18n()
  const toast = useToast()
  const shownId = useRef(0)
  useEffect(() => () => toast.dismiss(shownId.current), [toast])
  return () => {
    toast.dismiss(shownId.current)
    const id = toast.show(t('支持的 Markdown 语法'), {
      subtitle: <SyntaxTable t={t} onEscape={() => toast.dismiss(id)} />,
      icon: null,
      closable: true,
      autoDismiss: false,
    })
    shownId.current = id
  }
}

function SyntaxTable({ t, onEscape }: { t: Translate; onEscape: () => void }) {
  // Clicks outside don't close the help: the user may go on writing in the note.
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
