// Every hotkey is stored and exchanged as text: "CommandOrControl+Shift+Space", "F5", "RightShift".

/** Modifier keys that can be a hotkey by themselves. Of them, only Fn can also be in a combination. */
export const BARE_HOTKEYS = [
  'Fn',
  'LeftCommand',
  'RightCommand',
  'LeftOption',
  'RightOption',
  'LeftShift',
  'RightShift',
  'LeftControl',
  'RightControl',
] as const
export type BareHotkey = (typeof BARE_HOTKEYS)[number]

/** Modifiers in the order in which they are written in a hotkey. */
export const HOTKEY_MODIFIERS = ['CommandOrControl', 'Alt', 'Shift', 'Fn'] as const
export type HotkeyModifier = (typeof HOTKEY_MODIFIERS)[number]

export const ARROW_KEYS: readonly string[] = ['Left', 'Up', 'Right', 'Down']

/**
 * Canonical key names, as parsing returns them. "+" is absent because it separates the pieces of a
 * hotkey.
 */
export const HOTKEY_KEY_NAMES: readonly string[] = [
  ...'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789',
  ...['Space', 'Enter', 'Escape', 'Tab', 'Backspace', 'Delete'],
  ...['Up', 'Down', 'Left', 'Right', 'Home', 'End', 'PageUp', 'PageDown'],
  ...Array.from({ length: 24 }, (_, index) => `F${index + 1}`),
  ...";,./-=[]\\`'",
]

/**
 * The keys are lower case, so look up only lower-cased text. Cmd and Ctrl spellings share one
 * modifier, which makes "Ctrl+Cmd+K" the same as "CommandOrControl+K".
 */
const MODIFIERS_BY_SPELLING = new Map<string, HotkeyModifier>([
  ...spellings('CommandOrControl', 'cmd', 'command', 'cmdorctrl', 'commandorcontrol', 'ctrl', 'control'),
  ...spellings('Alt', 'alt', 'option', 'opt'),
  ...spellings('Shift', 'shift'),
  ...spellings('Fn', 'fn', 'function'),
])

/**
 * Holds each canonical name in lower case plus its aliases, such as "arrowleft" for "Left". Being
 * a Map, it doesn't find inherited object members for a text like "constructor".
 */
const KEYS_BY_SPELLING = new Map<string, string>([
  ...HOTKEY_KEY_NAMES.map(name => [name.toLowerCase(), name] as const),
  ...spellings('Enter', 'return', 'ret'),
  ...spellings('Escape', 'esc'),
  ...spellings('Delete', 'del'),
  ...spellings('Backspace', 'bs'),
  ...spellings('Space', 'spacebar'),
  ...spellings('PageUp', 'pgup'),
  ...spellings('PageDown', 'pgdn'),
  ...ARROW_KEYS.map(name => [`arrow${name.toLowerCase()}`, name] as const),
])

function spellings<Name extends string>(name: Name, ...written: string[]): [string, Name][] {
  return written.map(spelling => [spelling, name])
}

export type ParsedHotkey =
  { kind: 'bare'; key: BareHotkey } | { kind: 'combo'; modifiers: HotkeyModifier[]; key: string }

/**
 * Keeps the reason apart from the message, which also quotes the input.
 */
export class HotkeyParseError extends Error {
  override readonly name = 'HotkeyParseError'
  readonly input: string

  constructor(
    input: unknown,
    readonly reason: string,
  ) {
    super(`Invalid hotkey "${input}": ${reason}`)
    this.input = String(input)
  }
}

export function resolveHotkeyKeyName(text: string): string | undefined {
  return KEYS_BY_SPELLING.get(text.toLowerCase())
}

/**
 * Tries the whole text as a bare hotkey first, then reads the last piece as the key and those
 * before it as modifiers. Each refusal is a HotkeyParseError, which tryParseHotkey relies on.
 */
export function parseHotkey(input: unknown): ParsedHotkey {
  const fail = (reason: string) => new HotkeyParseError(input, reason)
  if (typeof input !== 'string') throw fail('not a string')
  const text = input.trim()
  if (!text) throw fail('empty')
  // Has to precede the split, which drops empty pieces: "+A" would otherwise pass as "A".
  if (text.startsWith('+') || text.endsWith('+')) throw fail('leading or trailing "+"')
  // Exact case only. "Fn" alone ends here, while "fn" goes on and is refused as an unknown key.
  if (isBareKey(text)) return { kind: 'bare', key: text }

  const pieces = text.split('+').map(piece => piece.trim())
  const written = pieces.filter(Boolean)
  const last = written.pop() ?? ''
  // A lone "cmd" skips these checks and fails at the key lookup. The modifier test comes first
  // because "Fn" is in both lists.
  if (pieces.length > 1) {
    if (MODIFIERS_BY_SPELLING.has(last.toLowerCase())) {
      throw fail(`trailing modifier "${last}" — missing key?`)
    }
    if (isBareKey(last)) throw fail(`"${last}" is a bare hotkey and cannot appear in a combo`)
  }
  const held = new Set<HotkeyModifier>()
  for (const piece of written) {
    // Modifiers are looked up before bare names so that Fn can be held with another key.
    const modifier = MODIFIERS_BY_SPELLING.get(piece.toLowerCase())
    if (modifier) held.add(modifier)
    else if (isBareKey(piece)) {
      throw fail(`"${piece}" is a bare hotkey and cannot appear in a combo; use Cmd/Alt/Shift/Fn instead`)
    } else throw fail(`unknown modifier "${piece}"`)
  }
  const key = resolveHotkeyKeyName(last)
  if (!key) throw fail(`unrecognized key "${last}"`)
  // Filtering the full list gives the fixed order whatever was written: "Shift+Alt+a" yields Alt,
  // then Shift.
  return { kind: 'combo', modifiers: HOTKEY_MODIFIERS.filter(modifier => held.has(modifier)), key }
}

function isBareKey(text: string): text is BareHotkey {
  return (BARE_HOTKEYS as readonly string[]).includes(text)
}

/**
 * Turns only parse errors into undefined; others are rethrown.
 */
export function tryParseHotkey(text: string): ParsedHotkey | undefined {
  try {
    return parseHotkey(text)
  } catch (error) {
    if (error instanceof HotkeyParseError) return undefined
    throw error
  }
}

/**
 * Accepts modifiers in any order and with repeats, as hotkeyAcceleratorVariants passes them, and
 * writes each once.
 */
export function formatHotkey(hotkey: ParsedHotkey): string {
  if (hotkey.kind === 'bare') return hotkey.key
  const modifiers = HOTKEY_MODIFIERS.filter(modifier => hotkey.modifiers.includes(modifier))
  return [...modifiers, hotkey.key].join('+')
}

/**
 * Throws on invalid text, so checkHotkey calls tryParseHotkey first.
 */
export function canonicalizeHotkey(text: string): string {
  return formatHotkey(parseHotkey(text))
}
