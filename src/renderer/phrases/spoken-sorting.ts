/*
 * Turns the events of dragging into sentences for a screen reader. Ids are looked up in the
 * phrases passed in, so the spoken place refers to that list and its length.
 */
import type { Announcements, Over, ScreenReaderInstructions } from '@dnd-kit/core'
import type { Translate } from '#shared/i18n/translate'
import type { Phrase } from '#shared/phrases/records'

interface SpokenSorting {
  announcements: Announcements
  screenReaderInstructions: ScreenReaderInstructions
}

/** What a screen reader says while a phrase is moved. */
export function spokenSorting(phrases: Phrase[], t: Translate): SpokenSorting {
  // Gives -1 for an unknown id, which as an index yields `undefined` rather than an error.
  const find = (id: unknown) => phrases.findIndex(phrase => phrase.id === id)
  const placeOf = (over: Over | null) =>
    over
      ? t('第 {{place}} 位，共 {{total}} 位', { place: find(over.id) + 1, total: phrases.length })
      : undefined
  return {
    screenReaderInstructions: {
      draggable: t('按空格键拿起，用上下方向键移动，再按空格键放下，按 Esc 键取消。'),
    },
    announcements: {
      onDragStart: ({ active }) => t('已拿起：{{text}}', { text: phrases[find(active.id)]?.text }),
      onDragOver: ({ over }) => placeOf(over),
      onDragEnd({ active, over }) {
        // When a phrase is dropped outside the list, `over` is `null`, so no target is found and
        // nothing is announced.
        const [moved, target] = [phrases[find(active.id)], phrases[find(over?.id)]]
        // A notice tells why it can't stay there.
        if (!target || moved?.isPinned !== target.isPinned) return
        return t('已放下：{{place}}', { place: placeOf(over) })
      },
      onDragCancel: () => t('已取消移动'),
    },
  }
}
