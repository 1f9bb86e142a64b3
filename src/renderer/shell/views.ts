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
  /** To be translated. */
  label: string
  icon: LucideIcon
  /** The code comes when the view is first shown or pointed at. */
  load: () => Promise<{ default: ComponentType }>
  worksWhileHidden?: boolean
}

/** The views of the main window in the order of its sidebar. One more is an entry here. */
const ENTRIES = {
  notes: {
    label: '笔记',
    icon: NotebookPen,
    // It comes with the frame.
    load: async () => ({ default: NotesScreen }),
    // Notes are saved, and AI goes on with them, while another view is shown.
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

/** Whoever points at an entry is about to open it. */
export function prefetchView(id: ViewId): void {
  VIEWS.find(view => view.id === id)?.code.prefetch()
}
