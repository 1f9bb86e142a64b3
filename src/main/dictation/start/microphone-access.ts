import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'
import { platformName } from '../../base/platform'

/** Requests access to the microphone. Only macOS asks the user for it. Throws when it is denied. */
export async function ensureMicrophoneAccess(platform = platformName()): Promise<void> {
  if (platform !== 'macos') return
  const { permissions } = getDesktop()
  const access = permissions.microphone()
  if (access === 'granted') return
  if (access === 'not-determined' && (await permissions.requestMicrophone())) return
  throw new Error(mt('无法使用麦克风。请在“系统设置 → 隐私与安全性 → 麦克风”中允许 Nuvra。'))
}
