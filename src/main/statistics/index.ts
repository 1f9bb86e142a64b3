import type { Feature } from '../base/feature'
import { cardRequests, type DesktopForCards } from './card-requests'
import { type StatsAccount, statsRequests } from './stats-requests'

export function statisticsFeature(account: StatsAccount, desktop: DesktopForCards): Feature {
  return { name: 'statistics', requests: { ...statsRequests(account), ...cardRequests(desktop) } }
}
