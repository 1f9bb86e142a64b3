import type { Dialogs } from '#desktop/contract'
import { mt } from '../base/language'

let windowsAreShown: (dialogs: Pick<Dialogs, 'error'>) => void
const shown = new Promise<Pick<Dialogs, 'error'>>(resolve => {
  windowsAreShown = resolve
})

/** Sooner the main window would cover what is said. */
export const allowDialogs = (dialogs: Pick<Dialogs, 'error'>) => windowsAreShown(dialogs)

/** The local back end could not read its accounts and has begun anew. */
export async function tellOfReplacedAccounts(damagedFile: string): Promise<void> {
  const dialogs = await shown
  await dialogs.error(
    mt('本地账号文件已损坏'),
    mt(
      '保存本地账号的文件已损坏，Nuvra 已改用新的文件。请重新创建账号；笔记和识别历史没有受到影响。\n\n损坏的文件保留在这里：\n{{damagedFile}}',
      { damagedFile },
    ),
  )
}
