import type { UpdateRefusal } from '#desktop/contract'
import { diskFailure } from '../base/disk-failure'

const REFUSALS: Record<UpdateRefusal, string> = {
  damaged: '更新包已损坏，请重新下载。',
  unsigned: '更新包的签名无效，未安装。',
  'too-new': '新版本需要更新的操作系统。',
  'failed-before': '新版本没能在这台电脑上启动。',
}

/** Returns the message for a failed check, download or installation, before translation. */
export function failureText(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  const { name, message, code } = error as NodeJS.ErrnoException
  if (code && code in REFUSALS) return REFUSALS[code as UpdateRefusal]
  if (diskFailure(error) === 'full') return '磁盘已满'
  // `fetch` throws these errors when the network fails, so the message is about the network.
  if (name === 'TypeError' || name === 'TimeoutError') return '请检查你的网络连接'
  // Return `fallback` for an invalid answer from a server: its details are only for the log.
  if (name === 'ZodError' || name === 'SyntaxError') return fallback
  return message || fallback
}
