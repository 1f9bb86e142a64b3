/*
 * Shows a piece of code as plain text beside a button that copies it; as the component calls
 * useCopying itself, the check mark of one block doesn't appear on another.
 */
import { Check, Copy } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'
import { useCopying } from './useCopying'

export function CodeBlock({ code }: { code: string }) {
  const { t } = useI18n()
  const { copiedId, copy } = useCopying()
  return (
    <div className="agent-markdown__code">
      <pre>
        <code>{code}</code>
      </pre>
      <IconButton label={t(copiedId ? '已复制' : '复制')} side="left" onClick={() => copy('code', code)}>
        {copiedId ? <Check /> : <Copy />}
      </IconButton>
    </div>
  )
}
