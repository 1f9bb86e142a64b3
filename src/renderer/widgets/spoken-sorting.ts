import type { Announcements, Over, ScreenReaderInstructions } from '@dnd-kit/core'
import type { Translate } from '#shared/i18n/translate'

interface SpokenSorting {
  announcements: Announcements
  screenReaderInstructions: ScreenReaderInstructions
}

/**
 * What a screen reader says while the user moves an item in a list. When the item may not take the place
 * where it was dropped, the screen reader reads the page's own notice instead.
 */
export function spokenSorting<Item extends { id: string; text: string }>(
  items: readonly Item[],
  t: Translate,
  mayTakePlace: (moved: Item, target: Item) => boolean = () => true,
): SpokenSorting {
  const find = (id: unknown) => items.findIndex(item => item.id === id)
  const placeOf = (over: Over | null) =>
    over
      ? t('第 {{place}} 位，共 {{total}} 位', { place: find(over.id) + 1, total: items.length })
      : undefined
  return {
    screenReaderInstructions: {
      draggable: t('按空格键拿起，用方向键移动，再按空格键放下，按 Esc 键取消。'),
    },
    announcements: {
      // Announces nothing when an item is picked up: `onDragOver` follows immediately and would interrupt the
      // announcement. So `onDragOver` announces the start, too.
      onDragStart: () => undefined,
      onDragOver({ active, over }) {
        const place = placeOf(over)
        if (over?.id !== active.id) return place
        return t('已拿起：{{text}}', { text: `${items[find(active.id)]?.text}, ${place}` })
      },
      onDragEnd({ active, over }) {
        const [moved, target] = [items[find(active.id)], items[find(over?.id)]]
        if (!moved || !target || !mayTakePlace(moved, target)) return
        return t('已放下：{{place}}', { place: placeOf(over) })
      },
      onDragCancel: () => t('已取消移动'),
    },
  }
}
