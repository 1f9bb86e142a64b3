import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import type { Samples } from '../platform/virtual-desktop/virtual-sound'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { X11Connection } from '../platform/x11/connection'

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await VirtualDesktop.start()
})
afterAll(() => desktop.stop())

test('text that is typed into the focused editor can be read back', async () => {
  const first = await desktop.openEditor('你好 – ')
  const second = await desktop.openEditor()
  expect(await second.hasFocus()).toBe(true)

  await desktop.press('ctrl+End')
  await desktop.type('second')
  await first.focus()
  await desktop.press('ctrl+End')
  await desktop.type('Dear Ms Li, "yes"')

  await first.waitForText('你好 – Dear Ms Li, "yes"')
  await second.waitForText('second')
  expect(await first.hasFocus()).toBe(true)
})

test('the microphone records what is spoken, and the speaker stays silent', async () => {
  const microphone = await desktop.sound.record('microphone')
  const speaker = await desktop.sound.record('speaker')
  await desktop.sound.speak(tone({ hertz: 440, seconds: 0.3 }))
  await waitUntil('the whole tone was heard', () => listen(microphone.heard()).seconds > 0.28)

  expect(listen(await microphone.stop()).hertz).toBeCloseTo(440, -1)
  expect(listen(await speaker.stop()).seconds).toBe(0)
})

test('a screenshot shows the screen in its colours', async () => {
  const connection = await X11Connection.open(desktop.environment.DISPLAY)
  const { client, root } = connection
  const orange = client.AllocID()
  client.CreateWindow(orange, root, 0, 0, 50, 50, 0, 0, 0, 0, {
    backgroundPixel: 0xff8000,
    overrideRedirect: 1,
  })
  client.MapWindow(orange)
  await waitUntil('the window is seen', async () => (await desktop.colorAt(49, 49)) === '#FF8000')

  const { width, height, data } = PNG.sync.read(await desktop.screenshot())
  expect([width, height]).toEqual([1280, 800])
  expect([...data.subarray(0, 4)]).toEqual([255, 128, 0, 255])
  connection.close()
})

function tone({ hertz, seconds }: { hertz: number; seconds: number }): Samples {
  const sampleRate = 16_000
  const samples = Int16Array.from(
    { length: seconds * sampleRate },
    (_, index) => 12_000 * Math.sin((2 * Math.PI * hertz * index) / sampleRate),
  )
  return { samples, sampleRate }
}

/** Returns the length and pitch of a sound, without the silence before and after it. */
function listen({ samples, sampleRate }: Samples): { seconds: number; hertz: number } {
  const begin = samples.findIndex(isLoud)
  const sound = samples.subarray(begin, samples.findLastIndex(isLoud) + 1)
  const rises = sound.filter((sample, index) => sample >= 0 && sound[index - 1]! < 0).length
  const seconds = begin < 0 ? 0 : sound.length / sampleRate
  return { seconds, hertz: rises / seconds }
}

function isLoud(sample: number): boolean {
  return Math.abs(sample) > 500
}
