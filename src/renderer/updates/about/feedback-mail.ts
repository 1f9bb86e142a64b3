import type { Translate } from '#shared/i18n/translate'

interface Sender {
  version: string
  /** E-mail address of the user's account; empty when nobody is signed in. */
  email: string
  browser: Pick<Navigator, 'userAgent' | 'platform'>
  /** Recent errors from the log. */
  failures: string[]
}

/**
 * Returns the address that opens a mail to the support. Its text has questions for the user, and the version,
 * system, account and errors.
 */
export function feedbackMailUrl(
  address: string,
  { version, email, browser, failures }: Sender,
  t: Translate,
): string {
  const lines = [
    t('想反馈什么？'),
    '',
    '',
    t('复现步骤（如果是问题）：'),
    '1. ',
    '2. ',
    '',
    '---',
    `${t('版本')}: Nuvra ${version}`,
    `${t('系统')}: ${systemOf(browser)}`,
    ...(email ? [`${t('账号')}: ${email}`] : []),
    ...(failures.length > 0 ? ['', `${t('最近的错误')}:`, ...failures] : []),
  ]
  const subject = encodeURIComponent(t('Nuvra 反馈'))
  return `mailto:${address}?subject=${subject}&body=${encodeURIComponent(lines.join('\n'))}`
}

function systemOf({ userAgent, platform }: Sender['browser']): string {
  if (/mac/i.test(userAgent)) return 'macOS'
  return /windows/i.test(userAgent) ? 'Windows' : platform
}
