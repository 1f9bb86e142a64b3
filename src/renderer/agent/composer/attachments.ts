import { marked } from '#shared/agent/marked-text'

export interface TextAttachment {
  name: string
  content: string
}

const MAX_ATTACHMENTS = 5
const MAX_FILE_BYTES = 100_000
/** Number of characters that all attachments may have together. */
const MAX_CONTENT_LENGTH = 90_000

/** Extensions of accepted files. Any other file is accepted if the system reports its type as text. */
const ATTACHMENT_EXTENSIONS = [
  ...['txt', 'md', 'markdown', 'csv', 'tsv', 'json', 'jsonl', 'yaml', 'yml', 'xml', 'html', 'htm', 'css'],
  ...['scss', 'js', 'jsx', 'ts', 'tsx', 'mjs', 'cjs', 'py', 'rs', 'go', 'java', 'c', 'h', 'cpp', 'hpp'],
  ...['sh', 'zsh', 'bash', 'sql', 'toml', 'ini', 'conf', 'log', 'swift', 'rb', 'php', 'vue', 'svelte'],
]

/** The accepted extensions, for the file dialog. */
export const ACCEPTED_ATTACHMENTS = ATTACHMENT_EXTENSIONS.map(extension => `.${extension}`).join(',')

/** Says why a file can't be attached. `text` is a translation key, to be shown with `fileName` behind it. */
export class AttachmentError extends Error {
  constructor(
    readonly text: string,
    readonly fileName = '',
  ) {
    super(text + fileName)
  }
}

/**
 * Reads the picked files, and resolves to all attachments with the earlier ones first. If a single file can't
 * be attached, it throws an `AttachmentError`, and none is added.
 */
export async function readTextAttachments(
  picked: readonly File[],
  attached: readonly TextAttachment[],
): Promise<TextAttachment[]> {
  if (picked.length + attached.length > MAX_ATTACHMENTS) throw new AttachmentError('最多添加 5 个附件')
  picked.forEach(refuseUnreadable)
  const all = [...attached, ...(await Promise.all(picked.map(readText)))]
  const length = all.reduce((sum, { content }) => sum + content.length, 0)
  if (length > MAX_CONTENT_LENGTH) throw new AttachmentError('附件总内容不能超过 9 万字符')
  return all
}

function refuseUnreadable({ name, type, size }: File): void {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  if (!ATTACHMENT_EXTENSIONS.includes(extension) && !type.startsWith('text/')) {
    throw new AttachmentError('仅支持文本、代码、Markdown 和 CSV 文件')
  }
  if (size > MAX_FILE_BYTES) throw new AttachmentError('单个附件不能超过 100 KB')
}

async function readText(file: File): Promise<TextAttachment> {
  const { name } = file
  const bytes = await file.arrayBuffer().catch(() => {
    throw new AttachmentError('无法读取附件：', name)
  })
  const content = decodeText(bytes)
  if (content === null) throw new AttachmentError('附件必须是 UTF-8 文本：', name)
  return { name, content }
}

/** Returns the text of a file, or `null` when it isn't UTF-8 text. */
function decodeText(bytes: ArrayBuffer): string | null {
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return text.includes('\0') ? null : text
  } catch {
    return null
  }
}

const READ_THEM = '请阅读这些附件。'

/** The message that is sent to the agent: the user's text, followed by the contents of the files. */
export function composeAttachmentMessage(text: string, attachments: readonly TextAttachment[]): string {
  if (attachments.length === 0) return text.trim()
  const blocks = attachments.map(({ name, content }) => `附件：${name}\n${marked('attachment', content)}`)
  return [text.trim() || READ_THEM, ...blocks].join('\n\n')
}

const ATTACHMENT =
  /\n\n附件：([^\n]+)\n<(attachment-*)>\n.*?\n<\/\2>(?=\n\n附件：[^\n]+\n<attachment-*>\n|$)/gs

/** Takes apart a message with attachments for display: the user's text and the names of the files. */
export function readAttachmentMessage(message: string): { text: string; fileNames: string[] } {
  const fileNames = Array.from(message.matchAll(ATTACHMENT), ([, name]) => name!)
  const text = message.replace(ATTACHMENT, '')
  return { text: fileNames.length > 0 && text === READ_THEM ? '' : text, fileNames }
}
