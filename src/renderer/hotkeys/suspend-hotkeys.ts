// Disables the registered hotkeys while a new one is recorded. When the user goes straight from one recorder
// to the next, both are active for a moment: the hotkeys work again when the last one has finished.
import { Mutex } from 'async-mutex'
import type { DesktopApi } from '#shared/desktop-api'

export type SuspensionApi = Pick<
  DesktopApi,
  'suspendHotkey' | 'resumeHotkey' | 'startHotkeyRecording' | 'stopHotkeyRecording'
>

/** One request at a time, so that the hotkeys can't be resumed before they were suspended. */
const requests = new Mutex()
let recorders = 0

/** Disables the registered hotkeys. On macOS, throws if the runtime program can't report the pressed keys. */
export async function suspendHotkeys(api: SuspensionApi, isMac: boolean): Promise<void> {
  recorders += 1
  await requests.runExclusive(async () => {
    if (!isMac) return api.suspendHotkey()
    const { started, error } = await api.startHotkeyRecording()
    if (!started) throw new Error(error)
  })
}

export async function resumeHotkeys(api: SuspensionApi, isMac: boolean): Promise<void> {
  recorders -= 1
  await requests.runExclusive(async () => {
    if (recorders > 0) return
    if (isMac) await api.stopHotkeyRecording().catch(() => {})
    await api.resumeHotkey().catch(() => {})
  })
}
