import type { AppSnapshot } from '#shared/snapshot/records'

/** True on a desktop that asks for permission, as long as the user hasn't allowed everything. */
export function lacksDesktopPermission({ permissions }: Pick<AppSnapshot, 'permissions'>): boolean {
  return permissions.isAskedByDesktop === true && permissions.accessibility !== 'granted'
}
