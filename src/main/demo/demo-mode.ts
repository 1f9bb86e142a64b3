import type { Theme } from '#desktop/contract'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { AppSnapshot } from '#shared/snapshot/records'
import { getDemoWorkspace, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot } from '../base/host'
import { mt, resolveAppUiLocale } from '../base/language'
import { isAppQuitting } from '../base/quitting'
import { runningSession } from '../base/running-session'
import { mainState } from '../base/state'
import type { LocalDatabase } from '../database/connection'
import type { SettingsWriter } from '../settings/apply'
import type { WorkspaceServices } from './activate'

export interface DemoModeServices extends Omit<WorkspaceServices, 'database' | 'leave'> {
  /** The user's database. `null` if their data is in JSON files, which samples can't replace. */
  database: LocalDatabase | null
  settingsWriter: Pick<SettingsWriter, 'withSettingsWriteLock'>
  theme: Pick<Theme, 'setSource'>
  /** Asks the main window to save its drafts. */
  saveDrafts(): Promise<unknown>
  /** Tells all features that the stores now contain other data. */
  demoModeChanged(): Promise<void>
}

/**
 * Creates the functions that start and end demo mode and change its language. They run one at a time, and
 * never during an unrelated change of the settings.
 */
export function createDemoMode(services: DemoModeServices) {
  const { database, settings, settingsWriter, theme, saveDrafts, demoModeChanged } = services

  async function toggleDemoMode(isOn: boolean): Promise<AppSnapshot> {
    if (isOn) refuseAtBadTime()
    // Drafts belong to the workspace that is about to be replaced. Save them before taking the lock, since
    // saving settings needs it, too.
    await saveDrafts()
    return settingsWriter.withSettingsWriteLock(async () => {
      if (isOn) {
        refuseAtBadTime()
        await activate(resolveAppUiLocale(await settings.readForDemoMode()).resolved, refuseAtBadTime)
      } else if (isDemoModeActive()) {
        await deactivate()
      }
      await demoModeChanged()
      return broadcastSnapshot()
    })
  }

  /**
   * Replaces the samples by those of another language. The change of the settings that calls this holds the
   * lock and sends the snapshot.
   */
  async function setDemoLocale(language: ResolvedUiLanguage): Promise<void> {
    const workspace = getDemoWorkspace()
    if (!workspace || workspace.locale === language) return
    await activate(language)
    await demoModeChanged()
  }

  // The samples are loaded only when demo mode is used.

  async function activate(language: ResolvedUiLanguage, refuse?: () => void): Promise<void> {
    const { activateDemoMode } = await import('./activate')
    const leave = async () => void (await toggleDemoMode(false))
    await activateDemoMode({ ...services, database: database!, leave }, language, refuse)
  }

  async function deactivate(): Promise<void> {
    const { deactivateDemoMode } = await import('./activate')
    await deactivateDemoMode({ settings, database: database! })
    theme.setSource((await settings.read()).theme)
  }

  function refuseAtBadTime(): void {
    if (isAppQuitting() || !database) throw new Error(mt('演示模式下不可用'))
    if (runningSession() || mainState.unfinishedDeliveries.size > 0) throw new Error(mt('请先结束听写'))
  }

  return { toggleDemoMode, setDemoLocale }
}
