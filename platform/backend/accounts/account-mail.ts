import { z } from 'zod'
import type { Account } from '../data/records'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Call, Handler, Reply, Routes } from '../http/routes'
import { escapeHtml, page } from '../pages/page'
import type { Accounts } from './accounts'
import { passwordSchema } from './passwords'
import type { Tokens } from './tokens'

export type Mail = { to: string; subject: string; link: string }

const LINK_SECONDS = 24 * 3600
const USED_LINK = 'invalid_token'

/** Writes the mails with links to verify an address or to reset a password, and passes them to `deliver`. */
export class AccountMail {
  constructor(
    private readonly tokens: Tokens,
    private readonly deliver: (mail: Mail) => void,
    private readonly address: () => string,
  ) {}

  sendVerification(account: Account): void {
    this.send(account, 'Verify your address', 'verify', '/verify-email')
  }

  sendPasswordReset(account: Account): void {
    this.send(account, 'Choose a new password', 'reset', '/reset-password')
  }

  private send(account: Account, subject: string, kind: 'verify' | 'reset', path: string): void {
    const { token } = this.tokens.issue({ kind, account: account.id }, LINK_SECONDS)
    this.deliver({ to: account.email, subject, link: `${this.address()}${path}?token=${token}` })
  }
}

/** Routes of the pages that the links in the mails open. */
export function mailLinkRoutes(accounts: Accounts, tokens: Tokens, store: Store): Routes {
  async function redeem(
    kind: 'verify' | 'reset',
    token: string,
    change: (account: Account) => Promise<void>,
  ): Promise<void> {
    const account = accounts.byId(tokens.readOnce(kind, token)?.account ?? '')
    if (!account) throw new Refusal(400, USED_LINK, 'This link has expired or was used before.')
    await change(account).catch(error => {
      tokens.giveBack(token)
      throw error
    })
  }

  return {
    'GET /verify-email': inBrowser(async call => {
      await redeem('verify', call.query.get('token') ?? '', account =>
        store.change(() => {
          account.verified = true
        }),
      )
      return message(
        call,
        '邮箱已验证，请回到应用登录。',
        'Your address is verified. Go back to the application.',
      )
    }),
    'GET /reset-password': call => ({
      html: page(
        call,
        { zh: '设置新密码', en: 'Choose a new password' },
        resetForm(call.query.get('token') ?? ''),
      ),
    }),
    'POST /reset-password': inBrowser(async call => {
      const { token, password } = parse(z.object({ token: z.string(), password: passwordSchema }), call.body)
      await redeem('reset', token, account => accounts.changePassword(account, password))
      return message(call, '密码已更改，请重新登录。', 'Your password is changed. Please sign in again.')
    }),
  }
}

const message = (call: Call, zh: string, en: string) => ({ html: page(call, { zh, en }, '') })

/** Responds with a page instead of a JSON error when the link from a mail isn't valid, or no longer. */
function inBrowser(handler: (call: Call) => Promise<Reply>): Handler {
  return call =>
    handler(call).catch(error => {
      if (error.code !== USED_LINK) throw error
      return {
        status: error.status,
        ...message(
          call,
          '此链接已过期或已使用过，请在应用中重新获取。',
          'This link has expired or was used before. Ask for another one in the application.',
        ),
      }
    })
}

const resetForm = (token: string) => `<form method="post">
  <input type="hidden" name="token" value="${escapeHtml(token)}">
  <input type="password" name="password" minlength="8" maxlength="128" autofocus required>
  <button>OK</button>
</form>`
