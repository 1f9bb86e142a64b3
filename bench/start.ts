import { once } from 'node:events'
import { launchApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { launchBareBrowser } from './bare-browser'
import { compare, type Measurement } from './measurement'
import { Witness } from './witness'

const ROUNDS = 7
const MOST_TIMES_BARE = 2

/** A part of the main window with text in it. */
export const TEXT = { x: 200, y: 200, width: 350, height: 400 }

/** From the start of the program to a window that can be read, against the same for a browser alone. */
export async function measureStart(): Promise<Measurement[]> {
  const desktop = await VirtualDesktop.start()
  const witness = await Witness.open(desktop)
  const time = async (launch: () => ReturnType<VirtualDesktop['launch']>) => {
    const program = launch()
    const start = performance.now()
    const painted = await witness.when('there is text', TEXT, isReadable)
    const ended = once(program, 'exit')
    program.kill()
    await ended
    await witness.when('the window is gone', TEXT, pixels => !isReadable(pixels))
    return painted - start
  }
  const startApplication = () => time(() => launchApplication(desktop).process)
  const startBrowser = () => time(() => launchBareBrowser(desktop))
  try {
    // The first start of each makes its profile.
    await startApplication()
    await startBrowser()
    const [application, browser] = await compare(ROUNDS, startApplication, startBrowser)
    const times = application! / browser!
    return [
      {
        name: 'start to painted main window',
        value: times,
        unit: 'times a bare Chromium window',
        aim: `within ${MOST_TIMES_BARE}`,
        met: times <= MOST_TIMES_BARE,
      },
    ]
  } finally {
    witness.close()
    await desktop.stop()
  }
}

/** Dark letters on a light ground. */
export function isReadable(pixels: Buffer): boolean {
  let light = 0
  let dark = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at]! > 200) light += 1
    else if (pixels[at]! < 80) dark += 1
  }
  return light > pixels.length / 8 && dark > pixels.length / 2000
}
