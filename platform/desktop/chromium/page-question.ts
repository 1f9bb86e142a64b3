import type { AppWindow, Dialogs } from '../contract'
import type { PageAnswer, PageQuestion } from './page'
import { PAGE_HOST } from './page-scripts'

/** Below a longer one, the buttons of the dialog would lie outside the screen. */
const MOST_LINES = 20
const MOST_LETTERS = 1000

interface Surroundings {
  dialogs: Pick<Dialogs, 'message' | 'prompt'>
  language: string
  window: AppWindow
}

/** Puts what a page asks to its user, in a dialog of the desktop. */
export async function askUser(
  { type, message, defaultPrompt, url, signal }: PageQuestion,
  { dialogs, language, window }: Surroundings,
): Promise<PageAnswer> {
  await untilUserIsThere(window, signal)
  if (signal.aborted) return { accept: false }
  // Of several sites in a window the user has to know which one speaks.
  const asker = url.startsWith(PAGE_HOST) ? {} : { title: new URL(url).host }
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

/** Whoever writes elsewhere would answer it with keys that were meant for another window. */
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
  return start === text ? text : `${start}…`
}

/** No program takes one among its arguments. */
const withoutZeros = (text: string) => text.replaceAll('\0', '')
