import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import { mt } from '../base/language'
import { mainLog } from '../base/log'
import type { DatabaseStores, FallbackStores } from '../database'
import { importLegacyJsonStores } from '../database/legacy-import'

/**
 * Opens the database and takes over the files of earlier versions. False when it can't be opened: the user has
 * been told, and the file is left as it is.
 */
export async function initDatabase(
  stores: DatabaseStores | FallbackStores,
  dialogs: Pick<Dialogs, 'error'>,
): Promise<boolean> {
  if (stores.kind === 'files') return true
  const { databasePath, openDatabase } = stores.database
  try {
    importLegacyJsonStores(openDatabase(), path.dirname(databasePath))
    return true
  } catch (error) {
    mainLog(`[nuv] database init failed: ${databasePath}: ${error}`, 'error')
    await dialogs.error(
      mt('无法打开本地数据'),
      mt('Nuvra 无法打开数据文件，即将退出。文件没有被改动。\n\n{{file}}', { file: databasePath }),
    )
    return false
  }
}
