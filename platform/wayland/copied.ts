import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { ClipboardContents } from '../x11/clipboard'
import { PNG_FORMAT, toClipboardContents } from '../x11/clipboard-formats'

const TEXT_FORMAT = 'text/plain;charset=utf-8'
const PICTURE = /^image\//
const LARGEST = 100 * 1024 * 1024
const PATIENCE_MS = 2000

const run = promisify(execFile)

/** What is copied on a Wayland desktop, by the program that its package `wl-clipboard` has for that; null without it. */
export async function readCopied(): Promise<ClipboardContents | null> {
  const read = (...options: string[]) =>
    run('wl-paste', options, { encoding: 'buffer', maxBuffer: LARGEST, timeout: PATIENCE_MS })
  const formats = await read('--list-types').then(
    ({ stdout }) => stdout.toString().split('\n').filter(Boolean),
    // It fails in the same way when nothing is copied.
    (error): string[] | null => (error.code === 'ENOENT' ? null : []),
  )
  if (!formats) return null
  const hasPng = formats.includes(PNG_FORMAT)
  const wanted = new Set(formats.filter(format => format === PNG_FORMAT || !hasPng || !PICTURE.test(format)))
  const reading = [...wanted].map(async format => {
    const content = await read('--no-newline', '--type', format).catch(() => null)
    return content ? [[format, content.stdout] as const] : []
  })
  const contents: ClipboardContents = new Map((await Promise.all(reading)).flat())
  const text = contents.get(TEXT_FORMAT)
  // X11 has more names for a text, and is asked by one of them when it comes back from there.
  return text
    ? new Map([...toClipboardContents({ text: Buffer.from(text).toString() }), ...contents])
    : contents
}
