import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { browserFolder, launchApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { launchBareBrowser } from './bare-browser'
import { type Measurement, median, takeTurns } from './measurement'
import { readMilestones } from './milestones'
import { ScreenWatcher } from './screen-watcher'

const ROUNDS = 7
const MOST_TIMES_BARE = 2
/** The steps of a start, and how long each may take compared with the start of a bare Chromium window. */
const STEPS = [
  ['to the first page, which nobody sees', 0.85],
  ['from there to the page of the main window', 0.4],
  ['from there to its code', 0.35],
  ['from there to its picture', 0.4],
] as const

/** An area of the screen in which both the main window and the bare Chromium window show text. */
export const TEXT = { x: 200, y: 200, width: 350, height: 400 }

/**
 * Measures the time from the start of the application until its main window shows text, compared with a bare
 * Chromium window.
 */
export async function measureStart(): Promise<Measurement[]> {
  const desktop = await VirtualDesktop.start()
  const watcher = await ScreenWatcher.open(desktop)
  /** Waits for the window, ends the program and returns how long each step of its start took. */
  const time = async (program: ChildProcess, profile?: string) => {
    const start = performance.now()
    const painted = await watcher.when('there is text', TEXT, isReadable)
    const moments = [start, ...(profile ? await readMilestones(profile) : []), painted]
    const ended = once(program, 'exit')
    program.kill()
    await ended
    await watcher.when('the window is gone', TEXT, pixels => !isReadable(pixels))
    return moments.slice(1).map((moment, index) => moment - moments[index]!)
  }
  const startApplication = () => {
    const { process, userData } = launchApplication(desktop)
    return time(process, browserFolder(userData))
  }
  const startBrowser = () => time(launchBareBrowser(desktop))
  try {
    // The first start of each program also creates its browser profile, so it isn't measured.
    await startApplication()
    await startBrowser()
    const [application, browser] = await takeTurns(ROUNDS, startApplication, startBrowser)
    const bare = median(browser!.map(sum))
    const measurement = (name: string, times: number[], most: number) => {
      const value = median(times) / bare
      const unit = 'times a bare Chromium window'
      return { name, value, unit, aim: `within ${most}`, met: value <= most }
    }
    return [
      measurement('start to painted main window', application!.map(sum), MOST_TIMES_BARE),
      ...STEPS.map(([name, most], index) =>
        measurement(
          `start, ${name}`,
          application!.map(steps => steps[index]!),
          most,
        ),
      ),
    ]
  } finally {
    watcher.close()
    await desktop.stop()
  }
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** Whether the pixels show dark letters on a light background. */
export function isReadable(pixels: Buffer): boolean {
  let light = 0
  let dark = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at]! > 200) light += 1
    else if (pixels[at]! < 80) dark += 1
  }
  return light > pixels.length / 8 && dark > pixels.length / 2000
}
