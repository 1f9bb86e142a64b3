import path from 'node:path'
import { AccountMail, type Mail, mailLinkRoutes } from './accounts/account-mail'
import { Accounts } from './accounts/accounts'
import { authRoutes } from './accounts/auth-routes'
import { meRoutes } from './accounts/me-routes'
import { Tokens } from './accounts/tokens'
import { chatRoutes } from './agent/chat-routes'
import { ConversationArchive } from './agent/conversation-archive'
import { conversationRoutes } from './agent/conversation-routes'
import { Store } from './data/store'
import { reportFailure } from './failures'
import { SameUserServer } from './http/access'
import { createHttpServer } from './http/http-server'
import type { Routes } from './http/routes'
import { LanguageModels } from './model/language-models'
import type { ModelServer } from './model/model-server'
import { webRoutes } from './pages/web-routes'
import { polishRoutes } from './polish/polish-routes'
import { Polisher } from './polish/polisher'
import { defaultSettings } from './settings'
import { modelRoutes } from './speech/models/model-routes'
import type { SpeechModels } from './speech/models/speech-models'
import type { Recognisers } from './speech/recognisers'
import { sessionRoutes } from './speech/session-routes'
import { SpeechServer } from './speech/speech-server'
import { Transcripts } from './speech/transcripts'
import { statisticsRoutes } from './statistics/statistics-routes'
import { dictionaryRoutes } from './sync/dictionary-routes'
import { phraseRoutes } from './sync/phrase-routes'
import { sceneRoutes } from './sync/scene-routes'
import { TestSwitches } from './testing/test-switches'
import { versionRoutes } from './version-routes'

export type BackendOptions = {
  /** Port to listen on; 0 chooses any free port. */
  port: number
  /** Whether the back end may use any free port when another program has taken `port`. */
  canMove?: boolean
  /** File that keeps accounts and data. Without it they are lost when the back end exits. */
  dataFile?: string
  modelServers?: ModelServer[]
  deliverMail?: (mail: Mail) => void
  recognisers: Pick<Recognisers, 'for' | 'close'>
  /**
   * The speech models on this computer and those that can be downloaded. Without them, the recognisers are
   * taken to understand every language.
   */
  speechModels?: SpeechModels
  /** Adds the `/__test` routes, by which tests make the back end slow, refusing or broken. */
  test?: boolean
}

export type Backend = {
  port: number
  url: string
  /** Where the data file was moved to because it was damaged. The back end has started with an empty one. */
  damagedFile?: string
  close(): Promise<void>
}

/** Starts the local back end on 127.0.0.1; rejects when it gets no port or can't read the data file. */
export async function startBackend(options: BackendOptions): Promise<Backend> {
  const { recognisers, speechModels } = options
  const store = await Store.open(options.dataFile)
  const folder = options.dataFile && path.dirname(options.dataFile)
  const archive = new ConversationArchive(store, folder && path.join(folder, 'conversations.db'))
  archive.open().catch(error => reportFailure('the conversations could not be opened', error))
  const settings = { ...defaultSettings, modelServers: options.modelServers ?? [] }
  const tokens = new Tokens(store.data.secret)
  const accounts = new Accounts(store, tokens, settings)
  const transcripts = new Transcripts()
  const models = new LanguageModels(settings)
  const polisher = new Polisher(settings, models)
  const switches = options.test ? new TestSwitches(settings) : null

  let url = ''
  const address = () => url
  const mail = new AccountMail(
    tokens,
    written => {
      switches?.mails.push(written)
      options.deliverMail?.(written)
    },
    address,
  )

  const routes: Routes = {
    ...authRoutes(accounts, tokens, mail, settings),
    ...mailLinkRoutes(accounts, tokens, store),
    ...meRoutes(accounts, store),
    ...statisticsRoutes(accounts),
    ...dictionaryRoutes(accounts, store),
    ...sceneRoutes(accounts, store, settings),
    ...phraseRoutes(accounts, store, settings),
    ...sessionRoutes(accounts, tokens, settings, address),
    ...(speechModels && modelRoutes(accounts, speechModels)),
    ...polishRoutes(accounts, transcripts, polisher),
    ...conversationRoutes(accounts, store, archive),
    ...chatRoutes(accounts, settings, models),
    ...versionRoutes(settings),
    ...webRoutes(tokens),
    ...switches?.routes(accounts, () => speech),
  }

  const server = createHttpServer(routes, switches?.gatekeeper)
  const speech = new SpeechServer(server, accounts, tokens, {
    settings,
    store,
    transcripts,
    polisher,
    recognisers,
    speechModels,
    models,
    speaking: new Set(),
  })
  const door = new SameUserServer(server)
  const port = await door.open(options.port).catch(error => {
    if (error.code === 'EADDRINUSE' && options.canMove) return door.open(0)
    throw error
  })
  url = `http://127.0.0.1:${port}`
  recognisers.for('auto').expectSpeech()
  speechModels?.resume()
  void models.find()

  return {
    port,
    url,
    damagedFile: store.damagedFile,
    async close() {
      await Promise.all([door.close(), speech.close()])
      recognisers.close()
      await Promise.all([store.save(), archive.close(), speechModels?.close()])
    },
  }
}
