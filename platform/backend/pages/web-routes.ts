import type { Tokens } from '../accounts/tokens'
import { Refusal } from '../http/refusal'
import type { Call, Routes } from '../http/routes'
import { type Bilingual, escapeHtml, languageOf, page } from './page'
import { findReleaseNote, releaseNotes, summaryOf } from './release-notes'
import { home, privacy, terms } from './texts'

const CHECKED_ACTIONS = ['auth_register', 'auth_resend_verification']
const CHECK_SECONDS = 600

/** Routes of the product's web pages and of the safety check. */
export function webRoutes(tokens: Tokens): Routes {
  return {
    'GET /': call => ({ html: textPage(call, { zh: 'Nuvra', en: 'Nuvra' }, home) }),
    'GET /terms': call => ({ html: textPage(call, { zh: '服务条款', en: 'Terms of service' }, terms) }),
    'GET /privacy': call => ({ html: textPage(call, { zh: '隐私政策', en: 'Privacy policy' }, privacy) }),

    'GET /recaptcha': call => {
      const action = call.query.get('action') ?? ''
      if (!CHECKED_ACTIONS.includes(action)) throw new Refusal(404, 'not_found', 'There is no such check.')
      const { token } = tokens.issue({ kind: 'human', action }, CHECK_SECONDS)
      return { html: checkPage(call, action, token), headers: { 'cache-control': 'no-store' } }
    },

    'GET /nuv/changelog/:version': call => {
      const note = noteOf(call.params.version ?? '')
      const body = { zh: note.body, en: note.body_en }
      return { html: textPage(call, { zh: note.title, en: note.title_en }, body) }
    },
    'GET /nuv-releases/index.json': () => ({ json: releaseNotes.map(summaryOf) }),
    'GET /nuv-releases/:file': call => ({ json: noteOf((call.params.file ?? '').replace(/\.json$/, '')) }),
  }
}

function noteOf(version: string) {
  const note = findReleaseNote(version)
  if (!note) throw new Refusal(404, 'not_found', 'There is no such release.')
  return note
}

function textPage(call: Call, title: Bilingual, text: Bilingual): string {
  const paragraphs = text[languageOf(call)].split('\n\n').map(paragraph => `<p>${escapeHtml(paragraph)}</p>`)
  return page(call, title, paragraphs.join('\n'))
}

/**
 * The page of the safety check. When the user confirms, it posts a message with the token to itself; the
 * application's window that shows the page reads the token from there.
 */
function checkPage(call: Call, action: string, token: string): string {
  const [hint, label] =
    languageOf(call) === 'zh'
      ? ['只差一步，请确认是你本人在操作。', '我不是机器人']
      : ['One step left: confirm that a person is asking.', 'I am not a robot']
  const message = JSON.stringify({ source: 'zorvik-recaptcha', action, type: 'recaptcha-token', token })
  return page(
    call,
    { zh: '安全验证', en: 'Safety check' },
    `<style>
  body { display: grid; align-content: center; gap: 1rem; height: 100vh; margin: 0 auto; text-align: center }
  h1 { margin: 0 }
</style>
<p>${hint}</p>
<button autofocus>${label}</button>
<script>
  document.querySelector('button').onclick = () => window.postMessage(${message}, location.origin)
</script>`,
  )
}
