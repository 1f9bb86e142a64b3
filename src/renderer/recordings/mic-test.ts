import type { DesktopApi } from '#shared/desktop-api'
import { ERROR_CODE_MESSAGES } from '#shared/errors/catalogue'
import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import { createReducerStore } from '../base/useReducerStore'
import { MIC_TEST_BARS, type MicTestAction, type MicTestState, micTestReducer } from './mic-test-state'

const POLL_MS = 80
const NO_MICROPHONE = '无法访问麦克风，请检查系统权限。'

type MicTestApi = Pick<DesktopApi, 'startMicTest' | 'getMicTestLevels' | 'stopMicTest'>

/** Tests a microphone for at most half a minute. The state holds its current volume, for a level meter. */
export class MicTest {
  readonly #api: MicTestApi
  readonly #store = createReducerStore<MicTestState, MicTestAction>(
    { phase: 'idle', lastPeak: 0 },
    micTestReducer,
  )
  #lastReqId = 0
  #poll: ReturnType<typeof setTimeout> | undefined
  #clock: ReturnType<typeof setInterval> | undefined

  constructor(api: MicTestApi) {
    this.#api = api
  }

  read = this.#store.read
  subscribe = this.#store.subscribe

  /** Starts the test. An empty `deviceId` stands for the system's default microphone. */
  async start(deviceId: string): Promise<void> {
    const reqId = ++this.#lastReqId
    if (!this.#store.send({ type: 'start', reqId })) return
    try {
      const { sessionId } = await this.#api.startMicTest(deviceId)
      // The user has stopped the test meanwhile: close the microphone again.
      if (!this.#store.send({ type: 'started', reqId, sessionId })) return void this.#end(sessionId)
      this.#clock = setInterval(() => this.#tick(reqId), 1000)
      await this.#follow(reqId, sessionId)
    } catch (error) {
      this.#store.send({ type: 'failed', reqId, message: problemOf(error as Error) })
    }
  }

  stop = (): void => {
    const state = this.read()
    clearTimeout(this.#poll)
    clearInterval(this.#clock)
    this.#store.send({ type: 'stop' })
    if (state.phase === 'running') this.#end(state.sessionId)
  }

  #end(sessionId: string): void {
    this.#api
      .stopMicTest(sessionId)
      .catch(error => console.warn('[nuv-renderer] mic test stop failed', error))
  }

  #tick(reqId: number): void {
    this.#store.send({ type: 'tick', reqId })
    const state = this.read()
    if (state.phase === 'running' && state.secondsLeft === 0) this.stop()
  }

  /** Polls the levels. While the runtime program has no new ones, the meter keeps the last. */
  async #follow(reqId: number, sessionId: string): Promise<void> {
    const levels = await this.#api.getMicTestLevels(sessionId).catch(() => [])
    const state = this.read()
    if (state.phase !== 'running' || state.reqId !== reqId) return
    const bars = levels.slice(0, MIC_TEST_BARS)
    if (bars.length > 0) this.#store.send({ type: 'levels', reqId, bars, level: Math.max(...bars) })
    this.#poll = setTimeout(() => void this.#follow(reqId, sessionId), POLL_MS)
  }
}

function problemOf({ message }: Error): string {
  const { code } = parseEmbeddedErrorJson(message)
  return ERROR_CODE_MESSAGES.get(code ?? '')?.messageZh ?? NO_MICROPHONE
}
