import type { Translate } from '#shared/i18n/translate'

/** Translation keys of the messages for refused imports, by the code in the error. */
const REASONS = {
  'file-too-large': '文件过大，请选择 2 MB 以内的 .txt 或 .csv 文件',
  'permission-denied': '需要授权"自动化"权限：系统设置 > 隐私与安全性 > 自动化',
}

export function importFailure(error: unknown, t: Translate): string {
  const message = error instanceof Error ? error.message : String(error)
  const reason = Object.entries(REASONS).find(([code]) => message.includes(code))
  return reason ? t(reason[1]) : t('导入失败：{{msg}}', { msg: t(message) })
}
