import type { Variant } from '@jellybrick/dbus-next'
import { callMethod, onSignal, openMessageBus } from '../desktop/system/message-bus'
import { DESKTOP } from './portal'

const SETTINGS = { interface: 'org.freedesktop.portal.Settings' }
const INPUT_SOURCES = ['org.gnome.desktop.input-sources', 'sources']

const MOZC = ['CommandOrControl+Shift+Space', 'Shift+Space']
const ANTHY_LETTERS = ['J', ',', '/', 'Shift+,', 'Shift+.'].map(key => `CommandOrControl+${key}`)
const CHEWING_DIGITS = Array.from('0123456789', digit => `CommandOrControl+${digit}`)

/**
 * The hotkeys that IBus engines consume between two words, found by pressing each combination in GNOME 50.
 * While a word is being composed, most engines consume nearly all keys, also the one that pastes.
 */
const CONSUMED_HOTKEYS: Record<string, string[]> = {
  'mozc-jp': MOZC,
  'mozc-on': MOZC,
  anthy: ['Shift+Space', 'F11', 'F12', ...ANTHY_LETTERS],
  libpinyin: ['CommandOrControl+.', 'CommandOrControl+Shift+F'],
  rime: ['CommandOrControl+`', 'F4'],
  chewing: ['Shift+Space', ...CHEWING_DIGITS],
  hangul: ['Shift+Space'],
}

/**
 * On Wayland, GNOME passes each key to the input method before it checks for hotkeys. Calls `listener` with
 * the hotkeys that the user's input methods consume, and again when the user adds or removes an input method.
 */
export async function followConsumedHotkeys(listener: (hotkeys: string[]) => void): Promise<void> {
  const bus = await openMessageBus('session')
  if (!bus) return
  const tell = (sources: unknown) => {
    const { value } = sources as Variant<[kind: string, engine: string][]>
    listener(value.flatMap(([kind, engine]) => (kind === 'ibus' && CONSUMED_HOTKEYS[engine]) || []))
  }
  const changed = { ...SETTINGS, sender: DESKTOP.destination, member: 'SettingChanged' }
  await onSignal(bus, changed, ([group, name, value]) => {
    if (group === INPUT_SOURCES[0] && name === INPUT_SOURCES[1]) tell(value)
  })
  const read = { ...DESKTOP, ...SETTINGS, member: 'ReadOne', signature: 'ss', body: INPUT_SOURCES }
  const [sources] = await callMethod(bus, read)
  tell(sources)
}
