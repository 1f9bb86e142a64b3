import { Mutex } from 'async-mutex'
import { withoutMarked } from '#shared/agent/marked-text'
import type { HomeAgentPermissions } from '#shared/settings/schema'
import { mt } from '../../base/language'
import type { AgentToolApi, AgentToolEnvironment } from '../tools/environment'
import { type AgentTool, type CallDescription, RefusedByUser } from '../tools/tool'
import type { AgentSource } from '../turn/turn'
import { isNamedIn } from './named-address'
import { policyFor } from './tool-policy'
import { withNothingHidden } from './visible-text'

/** Of many known addresses, those that are fetched one after another can spell out a text. */
const MOST_FREE_FETCHES = 10
/** A model that goes on asking would wear its user down. */
const MOST_REFUSALS = 5
/**
 * All others bring what anybody may have written, on purpose for an agent that reads it: pages, mails, notes, files, and
 * what commands print of them. An agent that work is delegated to reads by tools of its own.
 */
const WITHOUT_STRANGERS_TEXTS = [
  ...['ask_user', 'delegate_task', 'get_app_settings', 'update_app_settings'],
  ...['read_memory', 'remember_context', 'create_note', 'edit', 'write'],
]

interface ConsentTurn extends Pick<AgentToolEnvironment, 'askUser'> {
  permissions: HomeAgentPermissions
}

interface WantedCall {
  tool: AgentTool
  input: unknown
  source: AgentSource
  signal: AbortSignal
}

/**
 * What the agent may do in one conversation. Notes, pages and files can talk a model into anything: its user sees what
 * it is about to do, in the words of the call and not in its own.
 */
export class ConversationConsent {
  /** What the user has allowed for the whole conversation, as they have read it, and after how many of their words. */
  readonly #allowed = new Map<string, number>()
  #wordsOfUser = 0
  /** How many of the user's words had come when the agent last read something of strangers. */
  #strangersReadAt = 0
  /** Addresses in them may be fetched: alone they tell nobody anything new. */
  readonly #texts = new Set<string>()
  readonly #messagesWithFiles = new Set<string>()
  /** Fetched without a question since the user spoke last. */
  #freeFetches = 0
  /** Since then, too. */
  #refusals = 0
  readonly #questions = new Mutex()

  /** What the user has said, also when it was heard before. The files that they attached are others' words. */
  hear(text: string): void {
    const ownWords = withoutMarked('attachment', text)
    this.#texts.add(ownWords)
    this.#freeFetches = 0
    this.#refusals = 0
    this.#wordsOfUser++
    if (ownWords === text || this.#messagesWithFiles.has(text)) return
    this.#messagesWithFiles.add(text)
    this.#strangersReadAt = this.#wordsOfUser
  }

  /** The tools that an agent gets. Those that need its user's consent ask for it first, one at a time. */
  guard(tools: readonly AgentTool[], source: AgentSource, turn: ConsentTurn): AgentTool[] {
    const policyOf = ({ name }: AgentTool) => policyFor(name, turn.permissions)
    return tools
      .filter(tool => policyOf(tool) !== 'deny')
      .map(tool => ({
        ...tool,
        execute: async (input, call) => {
          if (policyOf(tool) === 'ask' && !this.#isFreeFetch(tool, input)) {
            const wanted = { tool, input, source, signal: call.signal }
            await this.#questions.runExclusive(() => this.#obtain(wanted, turn))
          }
          const result = await tool.execute(input, call).finally(() => {
            // What fails has often brought a text, too.
            if (!WITHOUT_STRANGERS_TEXTS.includes(tool.name)) this.#strangersReadAt = this.#wordsOfUser
          })
          if (tool.name === 'web_search') {
            const { results } = result as Awaited<ReturnType<AgentToolApi['webSearch']>>
            for (const { url } of results) this.#texts.add(url)
          }
          return result
        },
      }))
  }

  #isFreeFetch({ name }: AgentTool, input: unknown): boolean {
    if (name !== 'web_fetch' || this.#freeFetches === MOST_FREE_FETCHES) return false
    const { url, headers = {} } = input as { url: string; headers?: object }
    if (Object.keys(headers).length > 0 || !URL.canParse(url)) return false
    const isNamed = [...this.#texts].some(text => isNamedIn(text, url))
    if (isNamed) this.#freeFetches++
    return isNamed
  }

  async #obtain({ tool, input, source, signal }: WantedCall, { askUser }: ConsentTurn): Promise<void> {
    const described = tool.describe ? await tool.describe(input) : describeByName(tool, input)
    if (!described) return
    const { question, about, details, scope } = described
    const allowance = `${tool.name} ${scope}`
    const allowedAt = this.#allowed.get(allowance)
    // Who let it run commands to tidy up didn't mean those that a page orders which they have it read later.
    const stillHolds = (given: number) => tool.name === 'web_fetch' || given >= this.#strangersReadAt
    if (allowedAt !== undefined && stillHolds(allowedAt)) return
    if (this.#refusals === MOST_REFUSALS) throw new RefusedByUser()
    const outcome = await askUser({
      question,
      description: [
        about && withNothingHidden(about),
        allowedAt !== undefined && mt('它刚读过别人写的内容，所以再问一次。'),
        isLong(details) && mt('内容较长，请看到最后再决定。'),
      ]
        .filter(Boolean)
        .join('\n'),
      command: withNothingHidden(details),
      options: [
        { id: 'once', index: 1, label: mt('允许这一次'), value: 'once' },
        { id: 'always', index: 2, label: mt('本次对话中总是允许'), description: scope, value: 'always' },
      ],
      // What is said meanwhile is no consent.
      allowCustomInput: false,
      source,
      signal,
    })
    signal.throwIfAborted()
    const answer = outcome.kind === 'answered' && outcome.answer.value
    if (answer === 'always') this.#allowed.set(allowance, this.#wordsOfUser)
    else if (answer !== 'once') {
      this.#refusals++
      throw new RefusedByUser()
    }
  }
}

/** Some of it may lie below what the window shows. */
const isLong = (text: string) => text.length > 400 || text.split('\n').length > 8

const describeByName = ({ name }: AgentTool, input: unknown): CallDescription => ({
  question: mt('允许 Nuvra Agent 这样做吗？'),
  details: `${name} ${JSON.stringify(input, null, 2)}`,
  scope: name,
})
