import { randomBytes } from 'node:crypto'
import { parseArgs } from 'node:util'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { X11Clipboard } from '../platform/x11/clipboard'
import { type CopiedContent, toClipboardContents } from '../platform/x11/clipboard-formats'
import { X11Connection } from '../platform/x11/connection'
import { RuntimeProgram } from '../test/support/runtime-program'
import { APPLICATIONS, type Application, type Field } from './insertion/applications'
import type { Measurement } from './measurement'

const FORMATS = ['UTF8_STRING', 'text/html', 'image/png', 'text/uri-list', 'x-special/gnome-copied-files']

/**
 * Whether dictated texts arrive, in each application that is installed, and leave the clipboard as it was:
 * `npm run bench -- insertion --count=1000`.
 */
export async function measureInsertion(): Promise<Measurement[]> {
  const { values } = parseArgs({ options: { count: { type: 'string', default: '10' } }, strict: false })
  const count = Number(values.count)
  const measurements: Measurement[] = []
  for (const application of APPLICATIONS) {
    const exact = await countInsertions(application, count)
    if (exact === null) continue
    const name = `texts that arrived in ${application.name}, and the clipboard unchanged`
    measurements.push({ name, value: exact, unit: `of ${count}`, aim: 'all', met: exact === count })
  }
  return measurements
}

/** Null when the application isn't installed. */
export async function countInsertions(application: Application, count: number): Promise<number | null> {
  const desktop = await VirtualDesktop.start()
  const program = await RuntimeProgram.start({ ...desktop.environment, NUV_USER_DATA_DIR: desktop.folder })
  const connection = await X11Connection.open(desktop.environment.DISPLAY)
  try {
    if (!(await desktop.run('which', application.program).catch(() => ''))) return null
    const clipboard = new X11Clipboard(connection)
    const field = await application.open(desktop)
    const rounds = []
    for (let round = 0; round < count; round++) {
      const text = `<${round} 下午三点开会 👩‍👩‍👧🎉 naïve>`
      const copied = await copySomething(round, clipboard, field)
      await insert(program, text)
      const isBack = async () => (await readCopied(clipboard)) === copied
      const isUnchanged = waitUntil('the clipboard is back', isBack, { timeout: 5000, every: 50 })
      rounds.push({ text, isUnchanged: await isUnchanged.catch(() => false) })
      await field.advance?.()
    }
    const written = await field.read()
    const isClean = written === rounds.map(({ text }) => text).join('')
    const exact = rounds.filter(({ text, isUnchanged }) => isUnchanged && written.split(text).length === 2)
    // Something else stands there too.
    return isClean ? exact.length : Math.min(exact.length, count - 1)
  } finally {
    connection.close()
    await program.stop()
    await desktop.stop()
  }
}

async function insert(program: RuntimeProgram, text: string): Promise<void> {
  const target = await waitUntil('something has the focus', async () => {
    return (await program.ask('GET /targets/active')).body
  })
  await program.ask('POST /insert', { text, focusSnapshot: target.focusToken, sessionId: 'bench' })
}

/** Another program copies, or the application itself; gives what lies on the clipboard then. */
async function copySomething(round: number, clipboard: X11Clipboard, field: Field): Promise<string> {
  const kinds: CopiedContent[] = [
    { text: `copied ${round}` },
    { text: 'bold', html: `<b>bold ${round}</b>` },
    { png: randomBytes(300_000) },
  ]
  const kind = kinds[round % (kinds.length + 2)]
  const files = new Map([['text/uri-list', Buffer.from(`file:///tmp/${round}\r\n`)]])
  await clipboard.write(kind ? toClipboardContents(kind) : files)
  if (round % (kinds.length + 2) === kinds.length && round > 0) await field.copy?.()
  return readCopied(clipboard)
}

async function readCopied(clipboard: X11Clipboard): Promise<string> {
  const contents = []
  for (const format of FORMATS) contents.push(await clipboard.read(format))
  return contents.map(bytes => Buffer.from(bytes ?? []).toString('base64')).join()
}
