import {
  BookA,
  ChartNoAxesColumn,
  History,
  type LucideIcon,
  MessageSquareQuote,
  NotebookPen,
  Settings,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { ViewCode } from '../base/LoadedView'
import { NotesScreen } from './NotesScreen'

interface View {
  /** Translation key of the view's name. */
  label: string
  icon: LucideIcon
  /** Loads the view's code, at the latest when the view is first shown. */
  load: () => Promise<{ default: ComponentType }>
  worksWhileHidden?: boolean
}

/** The views of the main window, in the order of the sidebar. To add a view, add an entry here. */
const ENTRIES = {
  notes: {
    label: '笔记',
    icon: NotebookPen,
    // There is nothing to load: the notes screen is part of the main window's code.
    load: async () => ({ default: NotesScreen }),
    // Keeps working while another view is shown: notes are still being saved, and AI continues to edit them.
    worksWhileHidden: true,
  },
  phrases: {
    label: '常用语',
    icon: MessageSquareQuote,
    load: async () => ({ default: (await import('../phrases/PhrasesView')).PhrasesView }),
  },
  dictionary: {
    label: '词典',
    icon: BookA,
    load: async () => ({ default: (await import('../dictionary/DictionaryView')).DictionaryView }),
  },
  history: {
    label: '识别历史',
    icon: History,
    load: async () => ({ default: (await import('./HistoryScreen')).HistoryScreen }),
  },
  stats: {
    label: '使用统计',
    icon: ChartNoAxesColumn,
    load: async () => ({ default: (await import('../statistics/StatsView')).StatsView }),
  },
  settings: {
    label: '设置',
    icon: Settings,
    load: async () => (await import('./SettingsScreen')).loadSettingsScreen(),
  },
} satisfies Record<string, View>

export type ViewId = keyof typeof ENTRIES

export const VIEWS = Object.entries<View>(ENTRIES).map(([id, { load, ...view }]) => ({
  ...view,
  id: id as ViewId,
  code: new ViewCode(load),
}))

/** Loads a view's code ahead of time, because the pointer or the focus is on a button that leads there. */
export function prefetchView(id: ViewId): void {
  VIEWS.find(view => view.id === id)?.code.prefetch()
}
