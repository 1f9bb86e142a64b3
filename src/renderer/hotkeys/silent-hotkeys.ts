// While a hotkey is recorded, none of the registered ones may act. A user who goes from one recorder straight to the
// next has two of them at work for a moment: the hotkeys come back when the last one is done.
import { Mutex } from 'async-mutex'
import type { DesktopApi } from '#shared/desktop-api'

export type SilencingApi = Pick<
  DesktopApi,
  'suspendHotkey' | 'resumeHotkey' | 'startHotkeyRecording' | 'stopHotkeyRecording'
>

/** Each request builds on the answer to the last: nothing is resumed before it was suspended. */
const requests = new Mutex()
let recorders = 0

/** On macOS the system reads the keys from then on. Fails when it can't. */
export async function silenceHotkeys(api: SilencingApi, isMac: boolean): Promise<void> {
  recorders += 1
  await requests.runExclusive(async () => {
    if (!isMac) return api.suspendHotkey()
    const { started, error } = await api.startHotkeyRecording()
    if (!started) throw new Error(error)
  })
}

export async function resumeHotkeys(api: SilencingApi, isMac: boolean): Promise<void> {
  recorders -= 1
  await requests.runExclusive(async () => {
    if (recorders > 0) return
    if (isMac) await api.stopHotkeyRecording().catch(() => {})
    await api.resumeHotkey().catch(() => {})
  })
}
