import { HotkeySettings } from './HotkeySettings'
import { SystemSettings } from './SystemSettings'

export function GeneralTab() {
  return (
    <>
      <HotkeySettings />
      <SystemSettings />
    </>
  )
}
