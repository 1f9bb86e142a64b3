// Simulates the outside sites: search engines, and chat services in which a question has to be entered.
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'
import { DEALER_SOURCE_REGISTRY, dealerBrowserUrl, dealerPaneUrl } from '../../src/shared/dealer/sites'
import { DEALER_SOURCE_IDS, type DealerSourceId } from '../../src/shared/settings/vocabulary'

/** `down` refuses every request, `busy` answers each one late, `slow` answers none. */
type Trouble = 'down' | 'busy' | 'slow'

const BUSY_MS = 1000

/** A file that each page offers for download in its upper right corner. */
const SAVED_ANSWERS = '/answers.txt'

const QUESTION_NAMES = ['q', 'wd', 'query', 'text', 'keyword']

export class DealerSites {
  /**
   * Addresses to load in place of those of the real sites: for the desktop layer, and as JSON for
   * `NUV_DEALER_STAND_INS`.
   */
  readonly standIns: Record<string, string> = {}
  readonly #server: Server
  readonly #asked: { site: DealerSourceId; question: string }[] = []
  readonly #troubles = new Map<DealerSourceId, Trouble>()

  private constructor(server: Server) {
    this.#server = server
    const { port } = server.address() as AddressInfo
    for (const id of DEALER_SOURCE_IDS) {
      for (const url of [dealerPaneUrl(id, ''), dealerBrowserUrl(id, '')]) {
        if (url) this.standIns[new URL(url).origin] = `http://127.0.0.1:${port}/${id}`
      }
    }
    server.on('request', ({ url = '' }, response: ServerResponse) => {
      const [, id, rest = ''] = /^\/(\w+)(.*)$/.exec(url) ?? []
      void this.#answer(id as DealerSourceId, new URL(rest, 'http://site'), response)
    })
  }

  static async start(): Promise<DealerSites> {
    const server = createServer()
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    return new DealerSites(server)
  }

  /** The questions that the site was really asked, oldest first. */
  asked(id: DealerSourceId): string[] {
    return this.#asked.filter(({ site }) => site === id).map(({ question }) => question)
  }

  setTrouble(id: DealerSourceId, trouble: Trouble | null): void {
    if (trouble) this.#troubles.set(id, trouble)
    else this.#troubles.delete(id)
  }

  close(): void {
    this.#server.close()
    this.#server.closeAllConnections()
  }

  async #answer(
    id: DealerSourceId,
    { pathname, searchParams }: URL,
    response: ServerResponse,
  ): Promise<void> {
    const trouble = this.#troubles.get(id)
    if (trouble === 'down') return void response.destroy()
    if (trouble === 'busy') await delay(BUSY_MS)
    if (trouble === 'slow') return
    if (pathname === SAVED_ANSWERS) {
      response.setHeader('Content-Type', 'application/octet-stream')
      return void response.end('answers')
    }
    const question = QUESTION_NAMES.map(name => searchParams.get(name)).find(Boolean) ?? ''
    const isHome = id === 'google' && pathname !== '/search'
    const isChat = CHAT_FIELDS[id] !== undefined && pathname !== '/asked'
    if (!isHome && !isChat) this.#asked.push({ site: id, question: question || lastPart(pathname) })
    response.setHeader('Content-Type', 'text/html; charset=utf-8')
    // A content security policy as strict as those of the real sites.
    response.setHeader('Content-Security-Policy', "connect-src 'self'; frame-src 'self'; form-action 'self'")
    if (isHome) response.end(page(id, searchHome(question)))
    else if (isChat) response.end(page(id, chat(id, question)))
    else response.end(page(id, results(id, question || lastPart(pathname))))
  }
}

const lastPart = (pathname: string) => decodeURIComponent(pathname.split('/').pop()!)

const escapeHtml = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)

const page = (id: DealerSourceId, body: string) => `<!doctype html>
<meta charset="utf-8">
<title>${DEALER_SOURCE_REGISTRY[id].name}</title>
<style>
  :root { color-scheme: light dark; --line: light-dark(#e3e5ea, #34363d); --soft: light-dark(#f4f5f7, #24262c) }
  body { margin: 0; font: 15px/1.55 system-ui, sans-serif; background: light-dark(#fff, #17181b) }
  header { position: sticky; top: 0; padding: 14px 20px; border-bottom: 1px solid var(--line); background: inherit }
  header b { font-size: 18px }
  header a { position: absolute; right: 20px; color: inherit }
  main { padding: 8px 20px 96px }
  article { padding: 14px 0; border-bottom: 1px solid var(--line) }
  article h3 { margin: 0 0 4px; font-size: 16px; color: light-dark(#1a4fb4, #8ab4f8) }
  article a { color: inherit; text-decoration: none }
  article p { margin: 0; opacity: .75 }
  .said { margin: 16px 0 16px auto; width: fit-content; max-width: 80%; padding: 8px 14px; border-radius: 16px; background: var(--soft); white-space: pre-wrap }
  .composer { position: fixed; inset: auto 16px 16px; display: flex; gap: 8px; padding: 8px 12px; border: 1px solid var(--line); border-radius: 20px; background: var(--soft) }
  .composer textarea, .composer [contenteditable] { flex: 1; min-height: 24px; border: 0; outline: 0; background: none; font: inherit; resize: none; white-space: pre-wrap }
  .composer button { align-self: end; width: 28px; height: 28px; border: 0; border-radius: 14px; color: #fff; background: #3b6fd9 }
</style>
<header><b>${DEALER_SOURCE_REGISTRY[id].name}</b><a href="${SAVED_ANSWERS}">Save</a></header>
<script>
  // The page's address ends with the last letter that was typed there, so that tests can read it.
  addEventListener('keydown', ({ key }) => /^[a-z]$/.test(key) && history.replaceState(0, '', '#' + key))
</script>
${body}`

const results = (id: DealerSourceId, question: string) => `<main>
  ${Array.from(
    { length: 12 },
    (_, index) => `<article>
      <h3><a href="/result/${index + 1}">${escapeHtml(question)}: ${index + 1}</a></h3>
      <p>What ${DEALER_SOURCE_REGISTRY[id].name} has found about it, in a line or two that say what to expect.</p>
    </article>`,
  ).join('')}
</main>`

const searchHome = (question: string) => `<main>
  <form action="/search"><textarea name="q">${escapeHtml(question)}</textarea><input type="submit" name="btnK" value="Search"></form>
</main>`

/** HTML of the field in which each chat service takes questions. Every service builds it in its own way. */
const CHAT_FIELDS: Partial<Record<DealerSourceId, string>> = {
  chatgpt:
    '<div id="field" contenteditable="true"></div><button data-testid="send-button" disabled>↑</button>',
  gemini:
    '<rich-textarea style="flex: 1"><div id="field" contenteditable="true" role="textbox"></div></rich-textarea><button class="send-button">↑</button>',
  kimi: '<div id="field" contenteditable="true"></div>',
  doubao: '<textarea id="field"></textarea><button aria-label="发送">↑</button>',
  qwen: '<textarea id="field"></textarea><button type="submit">↑</button>',
  deepseek: '<textarea id="field"></textarea>',
}

/**
 * A chat page. As with the frameworks that real sites use, the field appears late, and typed text is sent
 * only if its events have reported it. A question in the page's address is filled in by the page itself.
 */
const chat = (id: DealerSourceId, question: string) => `<main></main>
<script>
  const main = document.querySelector('main')
  let typed = ''
  const ask = () => {
    if (!typed.trim()) return
    main.insertAdjacentHTML('beforeend', '<p class="said"></p><p>Here is what I know about it.</p><iframe hidden></iframe>')
    main.querySelector('.said:last-of-type, .said').textContent = typed
    main.querySelector('iframe:last-of-type').src = '/asked?q=' + encodeURIComponent(typed)
    typed = ''
    const field = document.querySelector('#field')
    if ('value' in field) field.value = ''
    else field.textContent = ''
  }
  setTimeout(() => {
    document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(`<div class="composer">${CHAT_FIELDS[id]}</div>`)})
    const field = document.querySelector('#field')
    const button = document.querySelector('.composer button')
    field.addEventListener('input', () => (typed = field.value ?? field.textContent))
    field.addEventListener('keydown', event => {
      if (event.key !== 'Enter' || event.shiftKey) return
      event.preventDefault()
      ask()
    })
    button?.addEventListener('click', ask)
    const prepared = ${JSON.stringify(question).replaceAll('<', '\\u003c')}
    if (!prepared) return
    field.textContent = typed = prepared
    setTimeout(() => (button.disabled = false), 300)
  }, 200)
</script>`
