import type { AppSnapshot } from '#shared/snapshot/records'

/** Whether the desktop has still to ask its user, or to ask them again. */
export function lacksDesktopPermission({ permissions }: Pick<AppSnapshot, 'permissions'>): boolean {
  return permissions.isAskedByDesktop === true && permissions.accessibility !== 'granted'
}
