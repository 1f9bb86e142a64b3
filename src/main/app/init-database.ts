import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import { translateUiText, type UiTextParams } from '#shared/i18n/translate'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { diskFailure } from '../base/disk-failure'
import { resolveAppUiLocale } from '../base/language'
import { mainLog } from '../base/log'
import { type DatabaseStores, type FallbackStores, findSqliteFailure } from '../database'
import { importLegacyJsonStores } from '../database/legacy-import'
import type { Recovery } from '../database/recovery'
import type { SettingsStore } from '../settings/settings-store'

interface Messenger {
  settings: Pick<SettingsStore, 'read'>
  dialogs: Pick<Dialogs, 'error'>
}

/**
 * Opens the database and takes over the files of earlier versions. False when it can't be opened: the user has
 * been told, and the file is left as it is.
 */
export async function initDatabase(
  stores: DatabaseStores | FallbackStores,
  messenger: Messenger,
): Promise<boolean> {
  if (stores.kind === 'files') return true
  const { databasePath, openDatabase, throughDamage } = stores.database
  try {
    throughDamage(() => importLegacyJsonStores(openDatabase(), path.dirname(databasePath)))
    return true
  } catch (error) {
    mainLog(`[nuv] database init failed: ${databasePath}: ${error}`, 'error')
    await tell(messenger, '无法打开本地数据', explain(error), {
      file: databasePath,
      folder: path.dirname(databasePath),
    })
    return false
  }
}

function explain(error: unknown): string {
  if (findSqliteFailure()) {
    return 'Nuvra 的数据库组件无法在这台电脑上加载，即将退出。你的数据没有被改动。请重新安装 Nuvra。\n\n{{file}}'
  }
  return diskFailure(error) === 'full'
    ? '磁盘已满。请腾出一些空间，然后重新启动。\n\n{{folder}}'
    : 'Nuvra 无法打开数据文件，即将退出。文件没有被改动。\n\n{{file}}'
}

/** Says what became of a damaged database. Nobody has to know when nothing is missing. */
export async function tellOfRecovery(recovery: Recovery, messenger: Messenger): Promise<void> {
  const { lostRows, notes, historyEntries, damagedFile } = recovery
  if (!lostRows) return
  await tell(
    messenger,
    '数据文件已损坏',
    'Nuvra 的数据文件已损坏，部分内容可能缺失。能读取的内容都已恢复：{{notes}} 篇笔记，{{historyEntries}} 条听写记录。\n\n损坏的文件保留在这里：\n{{damagedFile}}',
    { notes, historyEntries, damagedFile },
  )
}

/** In a dialog and on the console of whoever started the application, which a packaged build leaves silent. */
async function tell({ settings, dialogs }: Messenger, title: string, text: string, params: UiTextParams) {
  // No snapshot has told the language yet.
  const { resolved: language } = resolveAppUiLocale(await settings.read().catch(() => DEFAULT_SETTINGS))
  const message = translateUiText(language, text, params)
  process.stderr.write(`${message}\n`)
  await dialogs.error(translateUiText(language, title), message)
}
