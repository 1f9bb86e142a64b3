import { SystemSettings } from './SystemSettings'

export function GeneralTab() {
  return <SystemSettings />
}
