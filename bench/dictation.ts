import { readdir, readFile } from 'node:fs/promises'
import path from 'node:path'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from '../test/support/dictating-user'
import { type Measurement, median } from './measurement'
import { NoiseClock, toSamples } from './noise-clock'
import { ScreenWatcher } from './screen-watcher'

const ROUNDS = 9
const KEY = 'CommandOrControl+Shift+Space'
const WAV_HEADER_BYTES = 44
/** The application's recording is long enough at this size to find its place in the benchmark's noise. */
const RECORDED_BYTES = 8_000

/** Areas of the screen: the middle of the HUD, and the first line of the editor without its cursor. */
const HUD = { x: 600, y: 705, width: 80, height: 20 }
const FIRST_LINE = { x: 30, y: 50, width: 200, height: 60 }

/**
 * Measures the delays that a user notices between the key and the text, with the whole application on a
 * virtual desktop.
 */
export async function measureDictation(): Promise<Measurement[]> {
  const user = await DictatingUser.start()
  const watcher = await ScreenWatcher.open(user.desktop)
  // Moves the editor into the corner, where `FIRST_LINE` expects it.
  await user.desktop.run('xdotool', 'windowmove', String(user.editor.windowId), '0', '0')
  try {
    const starts = []
    const ends = []
    for (let round = 0; round < ROUNDS; round++) {
      starts.push(await timeStart(user, watcher))
      ends.push(await timeEnd(user, watcher))
    }
    return [
      measurement(
        'key released to first recorded sound',
        starts.map(({ sound }) => sound),
        100,
      ),
      measurement(
        'key released to HUD on screen',
        starts.map(({ hud }) => hud),
        100,
      ),
      measurement('second press to text in the editor, less the back end’s own time', ends, 150),
    ]
  } finally {
    watcher.close()
    await user.leave()
  }
}

function measurement(name: string, times: number[], limit: number): Measurement {
  const value = median(times)
  return { name, value, unit: 'ms', aim: `under ${limit}`, met: value < limit }
}

async function timeStart(user: DictatingUser, watcher: ScreenWatcher) {
  const before = await watcher.settled(HUD)
  const clock = await NoiseClock.start(user.desktop)
  const released = watcher.press(KEY)
  const shown = await watcher.when('the HUD is there', HUD, pixels => !pixels.equals(before))
  const recording = await waitUntil('the recording has begun', () => readRunningRecording(user))
  const heard = clock.momentOf(recording)
  watcher.press('Escape')
  clock.stop()
  await user.dictationIsOver()
  return { sound: heard - released, hud: shown - released }
}

async function readRunningRecording({ application }: DictatingUser): Promise<Int16Array | null> {
  const folder = path.join(application.userData, 'recordings')
  const name = (await readdir(folder)).find(file => file.endsWith('.tmp'))
  const bytes = name ? await readFile(path.join(folder, name)) : Buffer.alloc(0)
  return bytes.length > RECORDED_BYTES ? toSamples(bytes.subarray(WAV_HEADER_BYTES)) : null
}

/**
 * Measures the time from the second press to the text in the editor, without the back end's time for
 * recognition and polish.
 */
async function timeEnd(user: DictatingUser, watcher: ScreenWatcher): Promise<number> {
  const served = (await readServiceTimes(user)).length
  await user.editor.focus()
  await user.desktop.press('ctrl+a', 'Delete')
  await user.beginToSpeak('we meet at three')
  const empty = await watcher.settled(FIRST_LINE)
  const released = watcher.press(KEY)
  const written = await watcher.when('the text is there', FIRST_LINE, pixels => !pixels.equals(empty))
  await user.dictationIsOver()
  const serviceTime = await waitUntil(
    'the back end’s time is in the log',
    async () => (await readServiceTimes(user))[served],
  )
  return written - released - serviceTime
}

/**
 * Reads from the log how long the back end took for each dictation so far, from the end of the speech to the
 * polished text.
 */
async function readServiceTimes({ application }: DictatingUser): Promise<number[]> {
  const log = await readFile(path.join(application.userData, 'logs/runtime.log'), 'utf8')
  return [...log.matchAll(/stop_sent_to_polish_done_ms=(\d+)/g)].map(([, time]) => Number(time))
}
