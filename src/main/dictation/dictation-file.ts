// The dictation under way, on disk. Should the whole application die, its next start finds here what the history
// doesn't have yet: the sound has been written by the runtime program all along.
import path from 'node:path'
import { z } from 'zod'
import { historyEntrySchema } from '#shared/records/notes'
import { insertTargetStateSchema, sessionActionSchema } from '#shared/records/session'
import { deepEqual } from '#shared/snapshot/deep-equal'
import { startBroadcast } from '../base/host'
import { JsonFileStore } from '../base/json-file-store'
import { mt } from '../base/language'
import { mainState } from '../base/state'
import type { DictationServices } from './collaborators'
import { UNKNOWN_TARGET } from './history-record'
import { interruptedDictation } from './runtime-supervision'

/** The words grow many times a second; this many seconds of them may be missing from the text after a crash. */
const WORDS_SAVED_EVERY_MS = 2_000

const dictationSchema = z.object({
  sessionId: z.string(),
  startedAt: z.string(),
  action: sessionActionSchema,
  target: insertTargetStateSchema,
  spokenText: z.string(),
})
type DictationUnderWay = z.infer<typeof dictationSchema>

type Services = Pick<DictationServices, 'history' | 'notes' | 'recordings' | 'runtime'>

export class DictationFile {
  readonly #store: JsonFileStore<DictationUnderWay | null>
  #saved: DictationUnderWay | null = null
  #timer: NodeJS.Timeout | undefined

  constructor(userDataFolder: string) {
    const file = path.join(userDataFolder, 'dictation-under-way.json')
    this.#store = new JsonFileStore(file, dictationSchema.nullable(), null)
  }

  /** After every change of the session. */
  follow(): void {
    const sessionId = interruptedDictation()?.session.sessionId
    if (sessionId === this.#saved?.sessionId) return
    clearInterval(this.#timer)
    if (sessionId) this.#timer = setInterval(() => this.#save(), WORDS_SAVED_EVERY_MS).unref()
    this.#save()
  }

  flush(): Promise<void> {
    return this.#store.flush()
  }

  /**
   * To be awaited before any page can ask for recordings without an owner to be deleted: from then on this one has
   * an owner.
   */
  async recover({ history, notes, recordings, runtime }: Services): Promise<void> {
    const left = await this.#store.read({ repair: false })
    if (!left) return
    const { sessionId, startedAt: createdAt, spokenText: rawText, action, target } = left
    // A quit in the middle of it has recorded it, and so has a crash just after its end.
    const stored = [...(await history.storedIds()), ...(await notes.storedIds())]
    if (!stored.includes(sessionId)) {
      const entry = historyEntrySchema.parse({
        sessionId,
        createdAt,
        target,
        state: 'error',
        rawText,
        finalText: '',
        model: 'online-asr',
        error: mt('会话异常中断'),
        outputMode: 'structure',
        action,
      })
      await history.append(entry)
      // Only now the recording is surely closed, if there is one.
      const unsubscribe = runtime.on('ready', async () => {
        unsubscribe()
        if (await recordings.hasRecording(sessionId)) return
        if (rawText) await history.updateAudioFlag(sessionId, false)
        else await history.remove(sessionId)
        startBroadcast()
      })
    }
    await this.#store.write(null)
  }

  #save(): void {
    const underWay = dictationUnderWay()
    if (deepEqual(underWay, this.#saved)) return
    this.#saved = underWay
    this.#store
      .write(underWay)
      .catch(error => console.warn('[nuv] a crash would lose this dictation: it is not on disk', error))
  }
}

function dictationUnderWay(): DictationUnderWay | null {
  const interrupted = interruptedDictation()
  if (!interrupted) return null
  const { session, spokenText } = interrupted
  const { sessionId, startedAt, action } = session
  return { sessionId, startedAt, action, target: mainState.activeTarget ?? UNKNOWN_TARGET, spokenText }
}
