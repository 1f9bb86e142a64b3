import { canonicalizeHotkey, tryParseHotkey } from './grammar'

/** Linux desktops follow the rules and labels of Windows. */
export type HotkeyPlatform = 'mac' | 'windows'

const SHARED_DANGERS: Record<string, string> = {
  'CommandOrControl+C': '复制',
  'CommandOrControl+V': '粘贴',
  'CommandOrControl+X': '剪切',
  'CommandOrControl+Z': '撤销',
  'CommandOrControl+A': '全选',
  'CommandOrControl+S': '保存',
  'CommandOrControl+P': '打印',
  'CommandOrControl+F': '查找',
}

const MAC_FUNCTION_KEYS = Array.from({ length: 12 }, (_, index) => `Fn+F${index + 1}`)

interface PlatformHotkeyRules {
  /** Hotkeys that the system needs. The user can't choose them. */
  reserved: ReadonlyMap<string, string>
  /**
   * Hotkeys that the desktop or other applications need and would no longer get. The user has to confirm such
   * a choice.
   */
  dangerous: ReadonlyMap<string, string>
}

/** Maps canonical hotkeys to the reason why they are reserved or dangerous, as a translation key. */
export const HOTKEY_RULES: Record<HotkeyPlatform, PlatformHotkeyRules> = {
  mac: {
    reserved: new Map([
      ...MAC_FUNCTION_KEYS.map(key => [key, 'macOS 系统媒体/亮度/音量控制'] as const),
      ['Fn+Up', 'macOS 系统功能：Page Up'],
      ['Fn+Down', 'macOS 系统功能：Page Down'],
      ['Fn+Left', 'macOS 系统功能：Home'],
      ['Fn+Right', 'macOS 系统功能：End'],
      ['Fn+Delete', 'macOS 系统功能：向前删除'],
      ['Fn+Enter', 'macOS 系统功能：字符选择器'],
      ['Fn+Escape', 'macOS 系统功能：听写/Siri'],
    ]),
    dangerous: new Map([
      ...Object.entries(SHARED_DANGERS),
      ['CommandOrControl+Tab', 'macOS 应用切换器'],
      ['CommandOrControl+Space', 'Spotlight / 输入法切换'],
      ['CommandOrControl+Q', '退出应用'],
      ['CommandOrControl+W', '关闭窗口'],
      ['CommandOrControl+H', '隐藏窗口'],
      ['CommandOrControl+M', '最小化窗口'],
    ]),
  },
  windows: {
    reserved: new Map(),
    dangerous: new Map([
      ...Object.entries(SHARED_DANGERS),
      ['CommandOrControl+Y', '重做'],
      ['CommandOrControl+N', '新窗口'],
      ['CommandOrControl+T', '新标签页'],
      ['CommandOrControl+W', '关闭标签页'],
      ['CommandOrControl+Tab', '切换标签页'],
      ['Alt+Tab', '切换窗口'],
      ['Alt+F4', '关闭窗口'],
    ]),
  },
}

export type HotkeyVerdict =
  { verdict: 'ok' } | { verdict: 'reserved'; reason: string } | { verdict: 'dangerous'; reason: string }

/**
 * Checks whether the user can choose a hotkey. An invalid text is "ok" here: the error is reported when the
 * hotkey is registered.
 */
export function checkHotkey(accelerator: string, platform: HotkeyPlatform): HotkeyVerdict {
  if (!tryParseHotkey(accelerator)) return { verdict: 'ok' }
  const canonical = canonicalizeHotkey(accelerator)
  const { reserved, dangerous } = HOTKEY_RULES[platform]
  const reservedFor = reserved.get(canonical)
  if (reservedFor) return { verdict: 'reserved', reason: reservedFor }
  const dangerousFor = dangerous.get(canonical)
  return dangerousFor ? { verdict: 'dangerous', reason: dangerousFor } : { verdict: 'ok' }
}

/** Whether a hotkey is needed for typing. Function keys and combinations with Ctrl or Alt aren't. */
export function isTypingHotkey(accelerator: string): boolean {
  const hotkey = tryParseHotkey(accelerator)
  if (hotkey?.kind !== 'combo' || /^F\d+$/.test(hotkey.key)) return false
  return hotkey.modifiers.every(modifier => modifier === 'Shift')
}

const NAMED_TYPING_KEYS = ['Space', 'Enter', 'Tab', 'Backspace', 'Delete']

/**
 * Whether the focused application must not receive the keys of a hotkey. Editors act on most combinations
 * with a typing key: Ctrl+Shift+Space, for example, inserts a no-break space into the text that is about to
 * be dictated.
 */
export function shouldSwallowHotkey(accelerator: string, platform: HotkeyPlatform): boolean {
  const hotkey = tryParseHotkey(accelerator)
  if (!hotkey) return false
  if (hotkey.kind === 'bare') return platform === 'mac' && hotkey.key === 'Fn'
  if (platform === 'mac' && hotkey.modifiers.includes('Fn')) return true
  const types = hotkey.key.length === 1 || NAMED_TYPING_KEYS.includes(hotkey.key)
  return (types && hotkey.modifiers.length > 0) || checkHotkey(accelerator, platform).verdict === 'dangerous'
}
