import { formatDay, formatTimeOfDay } from '../../base/time-labels'
import type { NoteListRecord } from './list-index'

const DAY_MS = 86_400_000

export interface NoteGroup {
  /** Translation key of the group's heading; `null` when the list needs no headings. */
  label: string | null
  records: NoteListRecord[]
}

/** Groups a list that is sorted by last change: pinned, today, yesterday, earlier. */
export function groupNotesByRecency(records: NoteListRecord[], today: number): NoteGroup[] {
  const labelOf = ({ entry, updatedSortMs }: NoteListRecord) => {
    if (entry.isPinned) return '已置顶'
    if (updatedSortMs >= today) return '今天'
    return updatedSortMs >= today - DAY_MS ? '昨天' : '更早'
  }

  const groups: NoteGroup[] = []
  for (const record of records) {
    const label = labelOf(record)
    const last = groups.at(-1)
    if (last?.label === label) last.records.push(record)
    else groups.push({ label, records: [record] })
  }
  const [only] = groups
  return groups.length === 1 && only!.label === '更早' ? [{ ...only!, label: null }] : groups
}

/** The time of day for notes from today or yesterday, otherwise the date. */
export function formatNoteRowDate(iso: string, locale: string, today: number): string {
  const time = Date.parse(iso)
  return time >= today - DAY_MS ? formatTimeOfDay(time) : formatDay(time, locale, 'numeric', today)
}
