// Scripts that submit the question on sites whose address alone doesn't do that: they type it if the site
// hasn't taken it from the address, and send it. Sites change, so each element is looked up by several
// selectors. Some pages are slow, so the first element is looked up again for a while.
import type { WebPage } from '#desktop/contract'
import { GENERIC_CHAT_SOURCES } from '#shared/dealer/sites'
import type { DealerSourceId } from '#shared/settings/vocabulary'

/** Submits the question on a loaded page, for sites whose address alone doesn't do that. */
export function submitQuery(page: WebPage, sourceId: DealerSourceId, query: string): void {
  if (sourceId === 'chatgpt') injectChatgptSubmit(page)
  else if (sourceId === 'google') injectGoogleSubmit(page)
  else if (sourceId === 'gemini') injectGeminiQuery(page, query)
  else if (GENERIC_CHAT_SOURCES.includes(sourceId)) injectChatQuery(page, query)
}

/** Stops a page from loading, and stops scripts that haven't submitted the last question yet. */
export async function forgetQuery(page: WebPage): Promise<void> {
  if (!page.isCrashed()) await page.run('window.__nuvQueryIsOver = true\n window.stop()').catch(() => {})
}

/** Presses the send button. The page has filled in the question from its address. */
function injectChatgptSubmit(page: WebPage): void {
  runOnce(
    page,
    '__nuvChatgptSubmitTriggered',
    `tryFor(40, 250, () => {
      const button = find(
        'button[data-testid="send-button"]',
        'button[aria-label="Send message"]',
        'form button[type="submit"]',
      )
      if (!button || button.disabled) return false
      button.click()
      return true
    })`,
  )
}

/**
 * Submits the search on the start page, which has the question in its search box. Does nothing on a page with
 * results.
 */
function injectGoogleSubmit(page: WebPage): void {
  runOnce(
    page,
    '__nuvGoogleSubmitTriggered',
    `if (location.pathname !== '/' && !location.pathname.startsWith('/webhp')) return
    tryFor(60, 50, () => {
      const input = find(
        'textarea[name="q"]',
        'input[name="q"]',
        'textarea[aria-label="搜索"]',
        'input[aria-label="搜索"]',
        'form input[type="text"]',
      )
      if (!(input?.value || input?.textContent)?.trim()) return false
      const form = find('form[action="/search"]', 'form', '[role="search"]')
      if (form instanceof HTMLFormElement) {
        // Take the submit method from the prototype: a field named "submit" would hide the form's own one.
        HTMLFormElement.prototype.submit.call(form)
        return true
      }
      input.focus()
      pressEnter(input)
      find(
        'input[name="btnK"]',
        'button[type="submit"]',
        'input[value="Google 搜索"]',
        'input[value="Google Search"]',
      )?.click()
      return true
    })`,
  )
}

function injectChatQuery(page: WebPage, query: string): void {
  runOnce(
    page,
    '__nuvChatInjectTriggered',
    `tryFor(80, 250, () => {
      const input = find(
        'div[contenteditable="true"][role="textbox"]',
        'div[contenteditable="true"]',
        'textarea:not([disabled]):not([readonly])',
        'textarea',
      )
      if (!input) return false
      fill(input, ${JSON.stringify(query)})
      later(500, () => {
        const button = find(
          'button[type="submit"]:enabled',
          'button[aria-label*="Send" i]:enabled',
          'button[aria-label*="发送"]:enabled',
          'button[data-testid*="send" i]:enabled',
        )
        if (button) button.click()
        else pressEnter(input, { cancelable: true })
      })
      return true
    })`,
  )
}

function injectGeminiQuery(page: WebPage, query: string): void {
  runOnce(
    page,
    '__nuvGeminiInjectTriggered',
    `tryFor(40, 250, () => {
      const input = find(
        'rich-textarea div[contenteditable="true"]',
        'div[contenteditable="true"][role="textbox"]',
        'textarea',
      )
      if (!input) return false
      fill(input, ${JSON.stringify(query)})
      later(500, () => {
        const button = find(
          'button[aria-label="Send message"]',
          'button.send-button',
          '.input-area-container button.send-button',
          'button[data-testid="send-button"]',
          '.input-buttons-wrapper button:not([aria-label])',
        )
        if (button && !button.disabled) button.click()
        else pressEnter(input)
      })
      return true
    })`,
  )
}

const TOOLS = `
  const find = (...selectors) => {
    for (const selector of selectors) {
      const found = document.querySelector(selector)
      if (found) return found
    }
    return null
  }
  const later = (wait, run) => setTimeout(() => window.__nuvQueryIsOver || run(), wait)
  const tryFor = (times, spacing, attempt) => {
    if (!attempt() && times > 1) later(spacing, () => tryFor(times - 1, spacing, attempt))
  }
  const fill = (input, text) => {
    input.focus()
    if (input instanceof HTMLTextAreaElement) {
      // Call the prototype's setter: frameworks that watch the field don't notice a plain assignment.
      Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value').set.call(input, text)
      input.dispatchEvent(new Event('input', { bubbles: true }))
      input.dispatchEvent(new Event('change', { bubbles: true }))
    } else {
      input.textContent = text
      input.dispatchEvent(new InputEvent('input', { bubbles: true, data: text, inputType: 'insertText' }))
    }
  }
  const pressEnter = (target, { cancelable = false } = {}) => {
    const enter = { key: 'Enter', code: 'Enter', keyCode: 13, which: 13, bubbles: true, cancelable }
    for (const type of ['keydown', 'keypress', 'keyup']) target.dispatchEvent(new KeyboardEvent(type, enter))
  }`

/**
 * Runs a script only once in each document, so that no question is submitted twice. The document's window
 * stores the flag.
 */
function runOnce(page: WebPage, flag: string, script: string): void {
  const once = `if (window.${flag}) return\n window.${flag} = true`
  // Ignore errors: the page may have been closed. If it has only changed, the user can submit the question.
  page.run(`(() => {\n${once}\n${TOOLS}\n${script}\n})()`).catch(() => {})
}
