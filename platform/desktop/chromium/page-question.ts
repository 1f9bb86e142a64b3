import type { AppWindow, Dialogs } from '../contract'
import type { PageAnswer, PageQuestion } from './page'
import { PAGE_HOST } from './page-scripts'

/** Longer messages are cut: the buttons of the dialog would be outside the screen. */
const MOST_LINES = 20
const MOST_LETTERS = 1000

interface Surroundings {
  dialogs: Pick<Dialogs, 'message' | 'prompt'>
  language: string
  window: AppWindow
}

/** Shows an alert, confirm or prompt of a page in a desktop dialog. Resolves to the user's answer. */
export async function askUser(
  { type, message, defaultPrompt, url, signal }: PageQuestion,
  { dialogs, language, window }: Surroundings,
): Promise<PageAnswer> {
  await untilUserIsThere(window, signal)
  if (signal.aborted) return { accept: false }
  // The dialog names the site that asks, since a window can show several sites. Documents without a host are
  // called "about:blank": without a title, their dialogs would look like Nuvra's own.
  const asker = url.startsWith(`${PAGE_HOST}/`) ? {} : { title: new URL(url).host || 'about:blank' }
  const common = { message: shorten(withoutZeros(message)), signal, ...asker }
  if (type === 'prompt') {
    const promptText = await dialogs.prompt({ ...common, text: withoutZeros(defaultPrompt) }, window)
    return { accept: promptText !== null, promptText: promptText ?? '' }
  }
  const [ok, cancel] = language.startsWith('zh') ? (['确定', '取消'] as const) : (['OK', 'Cancel'] as const)
  const isAlert = type === 'alert'
  const options = {
    type: isAlert ? 'info' : 'question',
    buttons: isAlert ? [ok] : [ok, cancel],
    cancelId: 1,
    ...common,
  } as const
  return { accept: (await dialogs.message(options, window)) === 0 }
}

/** Waits until the window is focused: a user who is typing elsewhere could answer the dialog by accident. */
function untilUserIsThere(window: AppWindow, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    if (window.isFocused() || signal.aborted) return resolve()
    const stop = window.onFocus(resolve)
    signal.addEventListener('abort', () => {
      stop()
      resolve()
    })
  })
}

function shorten(text: string): string {
  const start = text.split('\n').slice(0, MOST_LINES).join('\n').slice(0, MOST_LETTERS)
  // Invisible blanks let a long address wrap: the dialog would be wider than the screen.
  const wrapping = start.replace(/\S{50}/gu, '$&\u200B')
  return start === text ? wrapping : `${wrapping}…`
}

/** Removes zero bytes: the dialog is a program of its own, and program arguments can't contain any. */
const withoutZeros = (text: string) => text.replaceAll('\0', '')
