import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestShell } from '../../../test/support/test-shell'
import type { AppWindow } from '../contract'

let shell: TestShell
let window: AppWindow
const asked: string[] = []

beforeAll(async () => {
  shell = await TestShell.start({ beforeReady: ({ schemes }) => schemes.register('nuv-recording') })
  const { schemes } = shell.desktop
  schemes.handle('nuv-recording', request => {
    asked.push(`${request.url} ${request.headers.get('range') ?? ''}`.trim())
    const name = request.url.slice('nuv-recording://'.length)
    if (name === 'broken.png') return new Response(unreadable())
    return name.includes('..')
      ? new Response('Forbidden', { status: 403 })
      : schemes.fileResponse(request, path.join(shell.folder, name))
  })
  await writeFile(path.join(shell.folder, 'Tone.wav'), tone(10))
  const dot =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  await writeFile(path.join(shell.folder, 'Dot.png'), Buffer.from(dot, 'base64'))
  window = await shell.open()
})
afterAll(() => shell.stop())

function unreadable(): ReadableStream {
  return new ReadableStream({ start: controller => controller.error(new Error('The file is gone')) })
}

/** A WAV file with a loud tone of 440 Hz, as 16-bit mono. */
function tone(seconds: number): Buffer {
  const rate = 16_000
  const wav = Buffer.alloc(44 + seconds * rate * 2)
  wav.write('RIFF')
  wav.writeUInt32LE(wav.length - 8, 4)
  wav.write('WAVEfmt ', 8)
  wav.writeUInt32LE(16, 16)
  wav.writeUInt16LE(1, 20)
  wav.writeUInt16LE(1, 22)
  wav.writeUInt32LE(rate, 24)
  wav.writeUInt32LE(rate * 2, 28)
  wav.writeUInt16LE(2, 32)
  wav.writeUInt16LE(16, 34)
  wav.write('data', 36)
  wav.writeUInt32LE(wav.length - 44, 40)
  for (let index = 0; index < seconds * rate; index++) {
    wav.writeInt16LE(Math.round(20_000 * Math.sin((index * 2 * Math.PI * 440) / rate)), 44 + index * 2)
  }
  return wav
}

test('a page plays a recording of the application, seeks in it and can analyse its sound', async () => {
  const heard = await shell.run(
    window.page,
    `(async () => {
      const context = new AudioContext()
      const player = document.createElement('audio')
      player.src = 'nuv-recording://Tone.wav'
      const analyser = context.createAnalyser()
      context.createMediaElementSource(player).connect(analyser).connect(context.destination)
      await new Promise((resolve, reject) => { player.onloadedmetadata = resolve; player.onerror = () => reject(new Error(player.error.message)) })
      player.currentTime = 8
      await player.play()
      const samples = new Float32Array(analyser.fftSize)
      let loudest = 0
      while (loudest < 0.3 && !player.ended) {
        await new Promise(resolve => setTimeout(resolve, 20))
        analyser.getFloatTimeDomainData(samples)
        loudest = Math.max(...samples)
      }
      player.pause()
      return { duration: player.duration, isLoud: loudest > 0.3, address: player.src, isLate: player.currentTime >= 8 }
    })()`,
  )
  expect(heard).toEqual({ duration: 10, isLoud: true, address: 'nuv-recording://Tone.wav', isLate: true })
  // The application gets the address in its original letter case, and the player asks for a part of the file.
  expect(asked[0]).toMatch(/^nuv-recording:\/\/Tone.wav bytes=0-/)
})

test('a page can fetch a file from a scheme of the application', async () => {
  const read = `fetch('nuv-recording://Dot.png').then(async response => [response.status, (await response.blob()).type])`
  expect(await shell.run(window.page, read)).toEqual([200, 'image/png'])
})

test('a document from a scheme of the application is shown, and keeps its address', async () => {
  const other = await shell.open()
  await other.loadUrl('nuv-recording://Dot.png')
  expect([other.page.url(), asked.at(-1)]).toEqual(['nuv-recording://Dot.png', 'nuv-recording://Dot.png'])
  other.destroy()
})

test('images load from a scheme of the application, and fail when the application refuses them', async () => {
  const load = (address: string) =>
    shell.run(
      window.page,
      `new Promise(resolve => {
        const image = new Image()
        image.onload = () => resolve(image.naturalWidth)
        image.onerror = () => resolve('failed')
        image.src = '${address}'
      })`,
    )
  expect(await load('nuv-recording://Dot.png')).toBe(1)
  expect(await load('nuv-recording://..')).toBe('failed')
  expect(await load('nuv-recording://missing.png')).toBe('failed')
  expect(await load('nuv-recording://broken.png')).toBe('failed')
})

test.each([
  ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
  ['bytes=7-', 206, 'bytes 7-9/10', '789'],
  ['bytes=-3', 206, 'bytes 7-9/10', '789'],
  ['bytes=5-99', 206, 'bytes 5-9/10', '56789'],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['', 200, null, '0123456789'],
])(
  'a request for the range "%s" of a file is answered with status %s',
  async (range, status, contentRange, text) => {
    const file = path.join(shell.folder, 'digits.txt')
    await writeFile(file, '0123456789')
    const request = { url: '', method: 'GET', headers: new Headers(range ? { range } : {}) }
    const response = await shell.desktop.schemes.fileResponse(request, file)
    expect([response.status, response.headers.get('content-range'), await response.text()]).toEqual([
      status,
      contentRange,
      text,
    ])
  },
)

test("an outside page can't read files of the application", async () => {
  const outcome = new Promise(resolve => shell.desktop.messages.on('tried', (_page, told) => resolve(told)))
  const address = `http://nuv.localhost/.shell/media/${encodeURIComponent('nuv-recording://Dot.png')}`
  const script = `fetch('${address}').then(() => shell.send('tried', 'read'), () => shell.send('tried', 'refused'))`
  const foreign = await shell.open()
  await foreign.loadUrl(`data:text/html,${encodeURIComponent(`<script>${script}</script>`)}`)
  expect(await outcome).toBe('refused')
  foreign.destroy()
})

test('a page gets no file from outside its folder', async () => {
  await writeFile(path.join(shell.folder, 'secret.txt'), 'secret')
  const statuses = await shell.run(
    window.page,
    `Promise.all(['../secret.txt', '%2e%2e/secret.txt', '..%2fsecret.txt'].map(async name => (await fetch('/' + name)).status))`,
  )
  expect(statuses).toEqual([404, 404, 404])
})
