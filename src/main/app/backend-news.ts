import { homedir } from 'node:os'
import path from 'node:path'
import { logError, passOnFailures } from '../base/log'
import type { Messenger } from './messenger'

/**
 * What the local back end has to report: the damaged file of the accounts was replaced and kept as
 * `damagedFile`; no back end starts or answers, for one of the reasons in `scripts/local-backend.mjs`; or
 * something else failed.
 */
export type BackendNews = { damagedFile: string } | { whyAbsent: string } | { failure: string }

/**
 * Shows the user a problem of the local back end, which has no window of its own. Failures that only
 * engineers can fix are just logged.
 */
export function tellOfBackend(news: BackendNews, messenger: Pick<Messenger, 'tellLater'>): void {
  if ('failure' in news) {
    passOnFailures(news.failure)
  } else if ('whyAbsent' in news) {
    logError('[nuv] there is no local back end', news.whyAbsent)
    const folder = path.join(homedir(), '.nuvra')
    messenger.tellLater('本地服务无法启动', REMEDIES[news.whyAbsent] ?? UNKNOWN, { folder })
  } else {
    logError('[nuv] the damaged file of the local accounts was replaced by an empty one')
    messenger.tellLater(
      '本地账号文件已损坏',
      '保存本地账号的文件已损坏，Nuvra 已改用新的文件。请重新创建账号；笔记和识别历史保存在另一个文件中。\n\n损坏的文件保留在这里：\n{{damagedFile}}',
      news,
    )
  }
}

const REMEDIES: Record<string, string | undefined> = {
  'newer-accounts':
    '你的本地账号来自更新版本的 Nuvra，这个版本无法读取。文件没有被改动。\n\n请安装最新版本，之后就可以登录和听写。\n\n{{folder}}',
  'folder-protected':
    'Nuvra 无法使用保存本地账号的文件夹，因此无法登录和听写。\n\n请确认它属于你并且可以写入，然后退出 Nuvra 再重新打开。\n\n{{folder}}',
  'disk-full': '磁盘已满，因此无法登录和听写。\n\n请腾出一些空间，然后退出 Nuvra 再重新打开。\n\n{{folder}}',
  'no-answer':
    '本地服务已在运行，但没有响应，因此无法登录和听写。\n\n如果另一台电脑也在使用这个主文件夹，请先在那里退出 Nuvra；否则请重新启动这台电脑。\n\n{{folder}}',
}
const UNKNOWN =
  '启动本地服务时出现意外错误，因此无法登录和听写。\n\n请退出 Nuvra 再重新打开。如果再次出现，请重新安装；你的数据会保留。'
