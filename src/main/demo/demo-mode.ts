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
  /** Null where everything is kept in files: those can't be replaced. */
  database: LocalDatabase | null
  settingsWriter: Pick<SettingsWriter, 'withSettingsWriteLock'>
  theme: Pick<Theme, 'setSource'>
  /** Lets the pages store what the user typed last. */
  saveDrafts(): Promise<unknown>
  /** Tells all features that other data stands under the stores. */
  demoModeChanged(): Promise<void>
}

/** Every way into the demonstration and out of it: one after another, and none beside a change of the settings. */
export function createDemoMode(services: DemoModeServices) {
  const { database, settings, settingsWriter, theme, saveDrafts, demoModeChanged } = services

  async function toggleDemoMode(isOn: boolean): Promise<AppSnapshot> {
    if (isOn) refuseAtBadTime()
    // They belong to the workspace that is about to go. Settings are among them, and those need the lock themselves.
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

  /** Part of a change of the settings, which holds the lock and sends the snapshot. */
  async function setDemoLocale(language: ResolvedUiLanguage): Promise<void> {
    const workspace = getDemoWorkspace()
    if (!workspace || workspace.locale === language) return
    await activate(language)
    await demoModeChanged()
  }

  // The samples are loaded by whoever wants to see them.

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
