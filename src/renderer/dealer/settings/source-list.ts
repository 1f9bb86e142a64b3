import {
  type DealerSearchSource,
  type DealerSourceId,
  MAX_ENABLED_DEALER_SOURCES,
} from '#shared/settings/vocabulary'

export const isFull = (sources: readonly DealerSearchSource[]) =>
  enabledOf(sources).length >= MAX_ENABLED_DEALER_SOURCES

export const enabledOf = (sources: readonly DealerSearchSource[]) => sources.filter(({ enabled }) => enabled)

/** Sorts the sites, with the enabled ones first, and numbers them in the new order. */
export function inOrder(sources: readonly DealerSearchSource[]): DealerSearchSource[] {
  return sources
    .toSorted((a, b) => Number(b.enabled) - Number(a.enabled) || a.order - b.order)
    .map((source, order) => ({ ...source, order }))
}

/** Enables a site, which becomes the last of the enabled ones. */
export function withSource(sources: readonly DealerSearchSource[], id: DealerSourceId): DealerSearchSource[] {
  return replace(sources, id, { enabled: true, order: Number.POSITIVE_INFINITY })
}

/** Disables a site, which becomes the first of those that can be added. */
export function withoutSource(
  sources: readonly DealerSearchSource[],
  id: DealerSourceId,
): DealerSearchSource[] {
  return replace(sources, id, { enabled: false, order: Number.NEGATIVE_INFINITY })
}

/** Moves a site to the place of another. The sites in between move up or down by one. */
export function withSourceMoved(
  sources: readonly DealerSearchSource[],
  id: DealerSourceId,
  placeOf: DealerSourceId,
): DealerSearchSource[] {
  const ordered = inOrder(sources)
  const [from, to] = [id, placeOf].map(one => ordered.findIndex(source => source.id === one)) as [
    number,
    number,
  ]
  ordered.splice(to, 0, ...ordered.splice(from, 1))
  return ordered.map((source, order) => ({ ...source, order }))
}

function replace(
  sources: readonly DealerSearchSource[],
  id: DealerSourceId,
  changed: Omit<DealerSearchSource, 'id'>,
): DealerSearchSource[] {
  return inOrder(sources.map(source => (source.id === id ? { id, ...changed } : source)))
}
