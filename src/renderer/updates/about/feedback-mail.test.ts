/*
 * Decodes the body from the `mailto:` address and checks its end, with a translator that returns
 * each key unchanged, which is why the expected labels are Chinese.
 */
import { expect, test } from 'vitest'
import { feedbackMailUrl } from './feedback-mail'

test('a mail to the support contains the version, the system, the account if any, and recent errors', () => {
  const sender = { version: '1.2.3', browser: { userAgent: 'X11', platform: 'Linux x86_64' } }
  const bodyOf = (email: string, failures: string[] = []) =>
    new URL(
      feedbackMailUrl('help@example.com', { ...sender, email, failures }, text => text),
    ).searchParams.get('body')
  // The `$` proves that no account line follows when `email` is empty.
  expect(bodyOf('')).toMatch(/版本: Nuvra 1\.2\.3\n系统: Linux x86_64$/)
  expect(bodyOf('a+b@example.com')).toMatch(/\n账号: a\+b@example\.com$/)
  expect(bodyOf('', ['disk full & more'])).toMatch(/\n\n最近的错误:\ndisk full & more$/)
})
