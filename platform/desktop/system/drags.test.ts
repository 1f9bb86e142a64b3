import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { XEvent } from 'x11'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import { waitUntil } from '../../virtual-desktop/wait-until'
import { X11Connection } from '../../x11/connection'
import { readSelection } from '../../x11/selection-reader'
import type { AppWindow, DraggedContent } from '../contract'
import { SystemDrags } from './drags'
import { SystemScreen } from './screen'

const SIZE = 100
const ORIGIN = { x: 0, y: 0 }
const SITE = { x: 300, y: 300 }
const NOTHING = { x: 600, y: 600 }
/** The part of the window that follows the pointer as a picture. It reaches beyond the window below it. */
const PICTURE = [{ x: 0, y: 0, width: 60, height: 60 }]

const TEXT: DraggedContent = {
  text: 'text',
  html: '',
  files: [],
  picture: [],
  mayDropText: async () => true,
  mayDropFilesAlone: async () => false,
}

let desktop: VirtualDesktop
let drags: SystemDrags
let ours: X11Connection
let window: AppWindow
let theirs: X11Connection

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  ours = await X11Connection.open(desktop.environment.DISPLAY)
  const handle = Buffer.alloc(4)
  handle.writeUInt32LE(openWindow(ours, ORIGIN))
  window = { nativeHandle: () => handle } as Partial<AppWindow> as AppWindow
  drags = new SystemDrags(desktop.environment.DISPLAY!, new SystemScreen())
})
afterEach(async () => {
  await desktop.run('xdotool', 'mouseup', '1')
  theirs?.close()
})
afterAll(async () => {
  ours.close()
  await desktop.stop()
})

function openWindow({ client, root }: X11Connection, { x, y }: { x: number; y: number }): number {
  const id = client.AllocID()
  client.CreateWindow(id, root, x, y, SIZE, SIZE, 0, 0, 1, 0, {
    overrideRedirect: 1,
    backgroundPixel: 0xff8000,
  })
  client.MapWindow(id)
  return id
}

type Answer = (message: 'Status' | 'Finished', flags: number) => Promise<void>

/**
 * Opens the window of an application that supports drops. `hear` gets each drag-and-drop message and a
 * function to answer it.
 */
async function openSite(
  hear: (message: string, answer: Answer, window: number) => unknown,
): Promise<string[]> {
  const heard: string[] = []
  const connection = await X11Connection.open(desktop.environment.DISPLAY)
  theirs = connection
  const { client } = connection
  const id = openWindow(connection, SITE)
  client.ChangeProperty(0, id, await connection.atom('XdndAware'), 4, 32, [5])
  connection.onEvent(({ name, message_type, data }: XEvent) => {
    if (name !== 'ClientMessage') return
    const source = (data as number[])[0]!
    const answer: Answer = async (message, flags) =>
      client.SendClientMessage(
        source,
        source,
        await connection.atom(`Xdnd${message}`),
        32,
        [id, flags, 0, 0, 0],
        0,
      )
    void connection.atomName(message_type as number).then(async type => {
      heard.push(type.slice('Xdnd'.length))
      await hear(heard.at(-1)!, answer, id)
    })
  })
  return heard
}

async function fetchText(connection: X11Connection): Promise<string> {
  return Buffer.from((await readSelection(connection, 'XdndSelection', 'UTF8_STRING')) ?? []).toString()
}

const showsPicture = async (place: typeof SITE) =>
  (await desktop.colorAt(place.x + SIZE + 10, place.y + SIZE + 10)) === '#FF8000'

async function pull(text: string, place = SITE, html = '') {
  const middle = SIZE / 2
  await desktop.movePointer(ORIGIN.x + middle, ORIGIN.y + middle)
  await desktop.run('xdotool', 'mousedown', '1')
  const dragging = drags.startDrag(window, { ...TEXT, text, html, picture: PICTURE })
  await desktop.movePointer(place.x + middle, place.y + middle)
  await waitUntil('it hangs at the pointer', () => showsPicture(place))
  return { dragging, letGo: () => desktop.run('xdotool', 'mouseup', '1') }
}

async function drop(text: string, place = SITE) {
  const { dragging, letGo } = await pull(text, place)
  await letGo()
  return (await dragging)?.reception
}

test('an application can fetch dropped text slowly and twice, and the next drop waits for it', async () => {
  const texts: string[] = []
  await openSite(async (message, answer) => {
    if (message === 'Position') await answer('Status', 1)
    if (message !== 'Drop') return
    await delay(2000)
    texts.push(await fetchText(theirs), await fetchText(theirs))
    await answer('Finished', 1)
  })
  const first = await pull('first')
  await first.letGo()
  const { reception } = (await first.dragging)!
  expect(await drop('second')).toBe('taken')
  expect(await reception).toBe('taken')
  expect(texts).toEqual(['first', 'first', 'second', 'second'])
})

test('formatted text is dropped as UTF-16, which every browser can read', async () => {
  let bytes: Uint8Array | null = null
  await openSite(async (message, answer) => {
    if (message === 'Position') await answer('Status', 1)
    if (message !== 'Drop') return
    bytes = await readSelection(theirs, 'XdndSelection', 'text/html')
    await answer('Finished', 1)
  })
  const { dragging, letGo } = await pull('你好', SITE, '<b>你好</b>')
  await letGo()
  expect(await (await dragging)?.reception).toBe('taken')
  expect(Buffer.from(bytes ?? []).toString('utf16le')).toBe('\ufeff<b>你好</b>')
})

test.each([
  ['never answers', () => {}],
  ['wants no text', (message: string, answer: Answer) => message === 'Position' && answer('Status', 0)],
  [
    'vanishes when it should take it',
    async (message: string, answer: Answer, id: number) => {
      if (message === 'Position') await answer('Status', 1)
      if (message === 'Drop') theirs.client.DestroyWindow(id)
    },
  ],
])('a drop counts as refused if the application %s', async (_, hear) => {
  await openSite(hear)
  expect(await drop('text')).toBe('refused')
})

test('where no window supports drops, the text is left to be pasted', async () => {
  expect(await drop('text', NOTHING)).toBe('to-be-pasted')
})

test('a drag ends without a drop above its own window, after Escape, or if the button is already up', async () => {
  const heard = await openSite((message, answer) => message === 'Position' && answer('Status', 1))
  expect(await drop('text', ORIGIN)).toBeUndefined()

  const { dragging } = await pull('text')
  await waitUntil('it is held there', async () => heard.includes('Position'))
  await desktop.press('Escape')
  expect(await dragging).toBeNull()
  await waitUntil('the application knows', async () => heard.at(-1) === 'Leave')
  await desktop.run('xdotool', 'mouseup', '1')

  expect(await drags.startDrag(window, TEXT)).toBeNull()
})

test('a picture of the dragged content follows the pointer and disappears after the drag', async () => {
  const { dragging, letGo } = await pull('text', NOTHING)
  await letGo()
  await dragging
  await waitUntil('it is gone', async () => !(await showsPicture(NOTHING)))
})

test('a drag fails when the display is gone', async () => {
  const other = await VirtualDesktop.start()
  const connection = await X11Connection.open(other.environment.DISPLAY)
  const handle = Buffer.alloc(4)
  handle.writeUInt32LE(openWindow(connection, ORIGIN))
  await other.run('xdotool', 'mousemove', '50', '50', 'mousedown', '1')
  const dragging = new SystemDrags(other.environment.DISPLAY!, new SystemScreen()).startDrag(
    { nativeHandle: () => handle } as Partial<AppWindow> as AppWindow,
    { ...TEXT, picture: PICTURE },
  )
  const failure = expect(dragging).rejects.toThrow('display')
  await other.movePointer(NOTHING.x, NOTHING.y)
  await waitUntil('it is under way', async () => {
    return (await other.colorAt(NOTHING.x + 20, NOTHING.y + 20)) === '#FF8000'
  })
  await other.stop()
  await failure
})
