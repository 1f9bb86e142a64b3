import type { ViewId } from './views'

export interface Destination {
  view: ViewId
  settingsTab?: string
}

/**
 * Reads a menu command of the main process, which names a view and maybe a tab of the settings, like
 * "navigate:settings:about". `undefined` for other commands.
 */
export function destinationOfCommand(command: string, views: readonly ViewId[]): Destination | undefined {
  const [verb, name, settingsTab] = command.split(':')
  const view = views.find(id => id === (name === 'home' ? 'notes' : name))
  return verb === 'navigate' && view ? { view, settingsTab } : undefined
}

type ShortcutKeys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

/**
 * The view that a shortcut opens: Command or Control with the digit of the view's place in the sidebar. The
 * settings have a shortcut of their own.
 */
export function destinationOfKeys(keys: ShortcutKeys, views: readonly ViewId[]): Destination | undefined {
  const { key, ctrlKey, metaKey, shiftKey, altKey } = keys
  if (!(ctrlKey || metaKey) || shiftKey || altKey || !/^[1-9]$/.test(key)) return undefined
  const view = views[Number(key) - 1]
  return view && view !== 'settings' ? { view } : undefined
}
