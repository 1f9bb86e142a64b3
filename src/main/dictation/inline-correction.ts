// Lets the back end correct or rewrite text in a page.
import type { Page } from '#desktop/contract'
import type { CorrectTextRequest } from '#shared/notes/requests'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import { atMostEvery, STREAMED_TEXT_UPDATE_MS } from '../base/at-most-every'
import { isDemoModeActive } from '../base/demo-state'
import { classifyError } from '../base/errors'
import { mt } from '../base/language'
import { type RequestHandlers, sendEventToPage } from '../base/requests'
import { BackendPolishError } from './backend/errors'
import { polishText, streamPolish } from './backend/polish'
import type { DictationCollaborators } from './collaborators'

const STREAMED_MODES = ['correction', 'note-polish']

type Services = Pick<DictationCollaborators, 'backend' | 'signIn' | 'settings'>

/** Only one correction runs at a time: a new one aborts the running one, even that of another page. */
export function inlineCorrectionRequests(services: Services): RequestHandlers {
  let inlineCorrectionAbort: AbortController | null = null
  return {
    async correctText(page, request) {
      if (isDemoModeActive()) return { text: request.text }
      inlineCorrectionAbort?.abort(new Error('superseded'))
      const abort = new AbortController()
      inlineCorrectionAbort = abort
      try {
        const text = await correct(services, page, request, abort.signal)
        // Discard the result of an aborted correction: it is only the part that had arrived until then.
        abort.signal.throwIfAborted()
        return { text }
      } catch (error) {
        abort.signal.throwIfAborted()
        throw error
      } finally {
        if (inlineCorrectionAbort === abort) inlineCorrectionAbort = null
      }
    },
    cancelCorrectText() {
      inlineCorrectionAbort?.abort(new Error('cancelled-by-user'))
      inlineCorrectionAbort = null
    },
  }
}

async function correct(
  { backend, signIn, settings }: Services,
  page: Page,
  { text, mode }: CorrectTextRequest,
  signal: AbortSignal,
): Promise<string> {
  if (!(await signIn.read()).accessToken) throw new Error(mt('请先登录'))
  const { punctuationMode } = await settings.read()
  const request = { text, outputMode: mode, profession: DEFAULT_PROFESSION, punctuationMode }
  const isTimeToShow = atMostEvery(STREAMED_TEXT_UPDATE_MS)
  const show = (partial: string) => {
    if (!signal.aborted && isTimeToShow()) sendEventToPage(page, 'correctTextPartial', { text: partial })
  }
  try {
    if (STREAMED_MODES.includes(mode)) {
      return await streamPolish(backend, request, { onPartial: show, signal })
    }
    const corrected = await polishText(backend, request, signal)
    show(corrected)
    return corrected
  } catch (error) {
    throw new Error(explain(error))
  }
}

function explain(error: unknown): string {
  if (!(error instanceof BackendPolishError)) return classifyError({ category: 'connection' }).message
  // Replace `server_error`: its message would wrongly say that speech recognition is unavailable.
  const code = error.code === 'server_error' ? 'upstream_error' : error.code
  return classifyError({ ...error, code }).message
}
