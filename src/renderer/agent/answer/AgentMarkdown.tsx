import { Check, Copy } from 'lucide-react'
import { createElement, type MouseEvent, memo, type ReactNode, useMemo } from 'react'
import { isSafeExternalLink } from '#shared/notes/note-html'
import { useI18n } from '../../base/i18n'
import { copyShownText } from '../../note-text/copy-shown-text'
import { sanitizeNoteHtml } from '../../note-text/sanitize'
import { IconButton } from '../../widgets/IconButton'
import { renderAnswerBlocks } from './answer-blocks'
import { useCopying } from './useCopying'
import './AgentMarkdown.css'

/** Shows the agent's Markdown. While text arrives, earlier blocks keep their elements and the selection. */
export const AgentMarkdown = memo(({ text }: { text: string }) => {
  const blocks = useMemo(() => renderAnswerBlocks(text), [text])
  return (
    <div className="agent-markdown selectable" onCopy={copyShownText}>
      {blocks.map((html, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: new text comes at the end, so a block keeps its index
        <MarkdownBlock key={index} html={html} />
      ))}
    </div>
  )
})

const MarkdownBlock = memo(({ html }: { html: string }) => {
  const { body } = new DOMParser().parseFromString(sanitizeNoteHtml(html), 'text/html')
  return childrenOf(body)
})

const PROPERTIES: Record<string, string> = { class: 'className', colspan: 'colSpan', rowspan: 'rowSpan' }

function childrenOf(element: Element): ReactNode[] {
  // Leaves out the line breaks between the tags of a list or table, which aren't part of the text.
  return [...element.childNodes].filter(({ nodeValue }) => nodeValue !== '\n').map(elementOf)
}

function elementOf(node: Node, key: number): ReactNode {
  if (!(node instanceof Element)) return node.nodeValue
  if (node.localName === 'pre') return <CodeBlock key={key} code={node.textContent.trimEnd()} />
  const children = childrenOf(node)
  if (node.localName === 'a') {
    const address = node.getAttribute('href')
    return isSafeExternalLink(address) ? <AnswerLink key={key} url={address!} text={children} /> : children
  }
  const attributes = [...node.attributes].map(({ name, value }) => [PROPERTIES[name] ?? name, value])
  const element = createElement(node.localName, { key, ...Object.fromEntries(attributes) }, ...children)
  if (node.localName !== 'table') return element
  return (
    <div key={key} className="agent-markdown__table">
      {element}
    </div>
  )
}

/**
 * A link that opens in the user's browser. Its tooltip shows the address, since the agent may have copied the
 * link from an untrusted page.
 */
function AnswerLink({ url, text }: { url: string; text: ReactNode }) {
  const open = (event: MouseEvent) => {
    event.preventDefault()
    window.open(url)
  }
  return (
    <a href={url} title={url} onClick={open}>
      {text}
    </a>
  )
}

function CodeBlock({ code }: { code: string }) {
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
