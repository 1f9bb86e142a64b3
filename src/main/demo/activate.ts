// Replaces the user's workspace by the samples of demo mode, and restores it afterwards.
import type { Database } from 'better-sqlite3'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { UserSettings } from '#shared/settings/schema'
import type { TokenRefresher } from '../backend/token-refresh'
import { currentDemoRevision, type DemoWorkspace, setDemoWorkspace } from '../base/demo-state'
import { type LocalDatabase, openInMemoryDatabase } from '../database/connection'
import type { SettingsStore } from '../settings/settings-store'
import { buildDemoAccount } from './account'
import { type OpenTodoStore, seedDemoDatabase } from './seed'
import { buildDemoSettings } from './settings'
import { buildDemoStats } from './stats'

interface ReplacedServices {
  settings: Pick<SettingsStore, 'read' | 'readForDemoMode' | 'setMemoryOverlay'>
  database: Pick<LocalDatabase, 'setDatabaseOverride'>
}

export interface WorkspaceServices extends ReplacedServices {
  refresher: Pick<TokenRefresher, 'withRefreshesPaused'>
  loadTodoStore(): Promise<OpenTodoStore>
  /** Called when the user signs out of the sample account, which ends demo mode. */
  leave(): Promise<void>
}

/**
 * Starts demo mode, or changes its language. `refuse` is called right before the switch and may throw, for
 * example if a dictation has begun. After any error, the previous workspace is still there.
 */
export async function activateDemoMode(
  services: WorkspaceServices,
  locale: ResolvedUiLanguage,
  refuse = () => {},
): Promise<void> {
  const { settings, refresher, loadTodoStore, leave } = services
  const now = Date.now()
  const connection = openInMemoryDatabase()
  try {
    const revision = currentDemoRevision() + 1
    seedDemoDatabase(connection, { locale, now, revision, openTodoStore: await loadTodoStore() })
    const workspace: DemoWorkspace = {
      locale,
      ...buildDemoAccount(locale, now),
      statistics: query => buildDemoStats(query, locale, now),
      leave,
    }
    const overlay = buildDemoSettings(await settings.readForDemoMode(), locale, now)
    // Finish and pause token refreshes: demo mode stores no tokens, so the new ones would be lost.
    await refresher.withRefreshesPaused(() =>
      replaceWorkspace(services, { overlay, connection, workspace }, refuse),
    )
  } catch (error) {
    connection.close()
    throw error
  }
}

export async function deactivateDemoMode(services: ReplacedServices): Promise<void> {
  await replaceWorkspace(services, { overlay: null, connection: null, workspace: null })
}

/**
 * Switches settings, database and account at the same moment, so that no code sees a mixture of both
 * workspaces.
 */
async function replaceWorkspace(
  { settings, database }: ReplacedServices,
  next: { overlay: UserSettings | null; connection: Database | null; workspace: DemoWorkspace | null },
  refuse = () => {},
): Promise<void> {
  let previous = null as Database | null
  await settings.setMemoryOverlay(next.overlay, () => {
    refuse()
    previous = database.setDatabaseOverride(next.connection)
    setDemoWorkspace(next.workspace)
  })
  previous?.close()
}
