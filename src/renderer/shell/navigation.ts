import type { ViewId } from './views'

export interface Destination {
  view: ViewId
  settingsTab?: string
}

/** Menu items of the main process name a view, and of the settings also a tab. */
export function destinationOfCommand(command: string, views: readonly ViewId[]): Destination | undefined {
  const [verb, name, settingsTab] = command.split(':')
  const view = views.find(id => id === (name === 'home' ? 'notes' : name))
  return verb === 'navigate' && view ? { view, settingsTab } : undefined
}

type ShortcutKeys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

/** With Command or Control, the digit of a view's place shows it. The settings have a key of their own. */
export function destinationOfKeys(keys: ShortcutKeys, views: readonly ViewId[]): Destination | undefined {
  const { key, ctrlKey, metaKey, shiftKey, altKey } = keys
  if (!(ctrlKey || metaKey) || shiftKey || altKey || !/^[1-9]$/.test(key)) return undefined
  const view = views[Number(key) - 1]
  return view && view !== 'settings' ? { view } : undefined
}
