import { type DealerSearchSource, MAX_ENABLED_DEALER_SOURCES } from './vocabulary'

/**
 * Corrects a list of sources for the parallel search: each accepted source once, all defaults present, at
 * most five enabled. A correct list comes back as the same object.
 */
export function normalizeSourceList(
  list: DealerSearchSource[],
  defaults: readonly DealerSearchSource[],
  accept: (id: string) => boolean = () => true,
): DealerSearchSource[] {
  const byId = new Map<string, DealerSearchSource>()
  for (const source of [...list.toSorted((a, b) => a.order - b.order), ...defaults]) {
    if (accept(source.id) && !byId.has(source.id)) byId.set(source.id, source)
  }
  let enabledCount = 0
  const normalized = [...byId.values()].map(({ id, enabled }, order) => {
    const staysEnabled = enabled && enabledCount < MAX_ENABLED_DEALER_SOURCES
    if (staysEnabled) enabledCount += 1
    return { id, enabled: staysEnabled, order }
  })
  const isUnchanged =
    normalized.length === list.length &&
    normalized.every(({ id, enabled, order }, index) => {
      const given = list[index]!
      return given.id === id && given.enabled === enabled && given.order === order
    })
  return isUnchanged ? list : normalized
}
