import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { ClipboardContents } from '../x11/clipboard'
import { PNG_FORMAT, toClipboardContents } from '../x11/clipboard-formats'

const TEXT_FORMAT = 'text/plain;charset=utf-8'
const PICTURE = /^image\//
const LARGEST = 100 * 1024 * 1024
const PATIENCE_MS = 2000

const run = promisify(execFile)

/**
 * Reads the clipboard of a Wayland desktop with the program `wl-paste`; `null` when its package
 * `wl-clipboard` isn't installed.
 */
export async function readCopied(): Promise<ClipboardContents | null> {
  const read = (...options: string[]) =>
    run('wl-paste', options, { encoding: 'buffer', maxBuffer: LARGEST, timeout: PATIENCE_MS })
  const formats = await read('--list-types').then(
    ({ stdout }) => stdout.toString().split('\n').filter(Boolean),
    // `ENOENT` means that `wl-paste` isn't installed. It also fails when nothing is copied: no formats then.
    (error): string[] | null => (error.code === 'ENOENT' ? null : []),
  )
  if (!formats) return null
  const hasPng = formats.includes(PNG_FORMAT)
  const wanted = new Set(formats.filter(format => format === PNG_FORMAT || !hasPng || !PICTURE.test(format)))
  const reading = [...wanted].map(async format => {
    const content = await read('--no-newline', `--type=${format}`).catch(() => null)
    return content ? [[format, content.stdout] as const] : []
  })
  const contents: ClipboardContents = new Map((await Promise.all(reading)).flat())
  const text = contents.get(TEXT_FORMAT)
  // X11 applications also request text under other format names. Add these for the case that the content is
  // put back on the clipboard over X11.
  return text
    ? new Map([...toClipboardContents({ text: Buffer.from(text).toString() }), ...contents])
    : contents
}
