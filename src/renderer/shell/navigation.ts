import {
  BookA,
  ChartNoAxesColumn,
  History,
  type LucideIcon,
  MessageSquareQuote,
  NotebookPen,
} from 'lucide-react'
import type { ViewId } from './views'

export interface NavItem {
  id: ViewId
  /** To be translated. */
  label: string
  icon: LucideIcon
}

/** With Command or Control, the digit of an item's place shows it. */
export const NAV_ITEMS: readonly NavItem[] = [
  { id: 'notes', label: '笔记', icon: NotebookPen },
  { id: 'phrases', label: '常用语', icon: MessageSquareQuote },
  { id: 'dictionary', label: '词典', icon: BookA },
  { id: 'history', label: '识别历史', icon: History },
  { id: 'stats', label: '使用统计', icon: ChartNoAxesColumn },
]

export interface Destination {
  view: ViewId
  settingsTab?: 'about' | 'account'
}

/** Menu items of the main process that show a view. */
const MENU_DESTINATIONS: Record<string, Destination> = {
  'navigate:home': { view: 'notes' },
  'navigate:notes': { view: 'notes' },
  'navigate:phrases': { view: 'phrases' },
  'navigate:dictionary': { view: 'dictionary' },
  'navigate:history': { view: 'history' },
  'navigate:stats': { view: 'stats' },
  'navigate:settings': { view: 'settings' },
  'navigate:settings:about': { view: 'settings', settingsTab: 'about' },
}

export function destinationOfCommand(command: string): Destination | undefined {
  return MENU_DESTINATIONS[command]
}

type ShortcutKeys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

export function destinationOfKeys(keys: ShortcutKeys): Destination | undefined {
  const { key, ctrlKey, metaKey, shiftKey, altKey } = keys
  if (!(ctrlKey || metaKey) || shiftKey || altKey || !/^[1-9]$/.test(key)) return undefined
  const item = NAV_ITEMS[Number(key) - 1]
  return item && { view: item.id }
}
