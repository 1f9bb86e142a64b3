import { Languages, type LucideIcon, NotebookPen, Search, WandSparkles } from 'lucide-react'
import type { ActionHotkeySlot } from '#shared/hotkeys/action-hotkeys'

/** The label (a translation key) and the icon of each action that a dictation can have. */
export const ACTION_LOOKS: Record<ActionHotkeySlot, { label: string; Icon: LucideIcon }> = {
  note: { label: '存为笔记', Icon: NotebookPen },
  translate: { label: '翻译', Icon: Languages },
  dealer: { label: '并行搜索', Icon: Search },
  write: { label: '帮我写', Icon: WandSparkles },
}
