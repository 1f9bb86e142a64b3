import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { SpeechModels as SpeechModelStates } from '#shared/speech-models/records'
import type { Accounts } from '../../accounts/accounts'
import { Refusal } from '../../http/refusal'
import type { Call, Routes } from '../../http/routes'
import { escapeHtml, page } from '../../pages/page'
import type { SpeechModels } from './speech-models'

/** Time between two reports of a download's progress. */
const NEWS_MS = 250

/** Routes to download speech models, to follow the progress and to read a model's licence. */
export function modelRoutes(accounts: Accounts, models: SpeechModels): Routes {
  const languageIn = ({ params: { language = '' } }: Call) => models.languageFor(language)

  return {
    'GET /v1/speech-models': accounts.authorised(({ signal }) => ({ events: follow(models, signal) })),

    'POST /v1/speech-models/:language/fetch': accounts.authorised(call => {
      models.fetch(languageIn(call))
      return { json: {} }
    }),

    'POST /v1/speech-models/:language/stop': accounts.authorised(call => {
      models.stop(languageIn(call))
      return { json: {} }
    }),

    'GET /speech-models/:language/licence': async call => {
      const folder = models.folderOf(languageIn(call))
      const licence = folder && (await readFile(path.join(folder, 'LICENSE'), 'utf8').catch(() => null))
      if (!licence) throw new Refusal(404, 'not_found', 'This model has no licence of its own.')
      const title = { zh: '语音模型的许可', en: 'Licence of the speech model' }
      return { html: page(call, title, `<pre style="white-space: pre-wrap">${escapeHtml(licence)}</pre>`) }
    },
  }
}

/** Yields the states of all speech models, then again after every change, until no download is running. */
async function* follow(models: SpeechModels, signal: AbortSignal): AsyncGenerator<SpeechModelStates> {
  let told = ''
  while (!signal.aborted) {
    const { isFetching, states } = models
    const news = JSON.stringify(states)
    if (news !== told) yield states
    told = news
    if (!isFetching) return
    await wait(NEWS_MS)
  }
}
