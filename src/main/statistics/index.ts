import type { Feature } from '../base/feature'
import { cardRequests, type DesktopForCards } from './card-requests'
import { type AccountOfFigures, statsRequests } from './stats-requests'

export function statisticsFeature(account: AccountOfFigures, desktop: DesktopForCards): Feature {
  return { name: 'statistics', requests: { ...statsRequests(account), ...cardRequests(desktop) } }
}
