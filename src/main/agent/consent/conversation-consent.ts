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

/**
 * Number of known addresses that the agent may fetch without consent after each message of the user. With
 * more, the order of the fetches could spell out a secret text to a hostile site.
 */
const MOST_FREE_FETCHES = 10
/**
 * After so many refusals the agent can't ask again until the next message of the user, so that it doesn't
 * wear them down.
 */
const MOST_REFUSALS = 5
/**
 * Tools whose results contain no text by strangers. All other tools may return text that was written to
 * manipulate the agent: pages, mails, notes, files and the output of commands. `delegate_task` is here
 * because the sub-agent reads with tools of its own, which are checked as well.
 */
const TOOLS_WITHOUT_FOREIGN_TEXT = [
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
 * Asks the user before the agent does something risky in a conversation. Notes, pages and files can talk a
 * model into anything, so the question shows the tool call itself instead of the model's description of it.
 */
export class ConversationConsent {
  /**
   * Tools and scopes that the user has allowed for the whole conversation, with the value of the message
   * counter at that time.
   */
  readonly #allowed = new Map<string, number>()
  /** Counts the messages of the user. Each turn repeats the earlier ones, which are counted again. */
  #messageCount = 0
  /** Value of the message counter when the agent last read text by strangers. */
  #foreignTextReadAt = 0
  /**
   * Messages of the user and addresses from search results. Addresses in them may be fetched without consent:
   * the request tells the site nothing new.
   */
  readonly #texts = new Set<string>()
  readonly #messagesWithFiles = new Set<string>()
  /** Number of addresses that the agent has fetched without consent since the last message of the user. */
  #freeFetches = 0
  /** Number of tool calls that the user has refused since their last message. */
  #refusals = 0
  readonly #questions = new Mutex()

  /**
   * Adds a message of the user, whose addresses may now be fetched without consent. Each turn repeats the
   * earlier messages. Files attached to a message count as text by strangers.
   */
  addUserMessage(text: string): void {
    const ownWords = withoutMarked('attachment', text)
    this.#texts.add(ownWords)
    this.#freeFetches = 0
    this.#refusals = 0
    this.#messageCount++
    if (ownWords === text || this.#messagesWithFiles.has(text)) return
    this.#messagesWithFiles.add(text)
    this.#foreignTextReadAt = this.#messageCount
  }

  /**
   * Returns the tools that an agent may use. Where a call needs the user's consent, the tool asks for it
   * first, one question at a time.
   */
  guard(tools: readonly AgentTool[], source: AgentSource, turn: ConsentTurn): AgentTool[] {
    const policyOf = ({ name }: AgentTool) => policyFor(name, turn.permissions)
    return tools
      .filter(tool => policyOf(tool) !== 'deny')
      .map(tool => ({
        ...tool,
        execute: async (input, call) => {
          if (policyOf(tool) === 'ask' && !this.#isFreeFetch(tool, input)) {
            const wanted = { tool, input, source, signal: call.signal }
            await this.#questions.runExclusive(() => this.#askForConsent(wanted, turn))
          }
          const result = await tool.execute(input, call).finally(() => {
            // Even a failed tool may have read text by strangers: its error message often contains some, such
            // as the output of a command.
            if (!TOOLS_WITHOUT_FOREIGN_TEXT.includes(tool.name)) this.#foreignTextReadAt = this.#messageCount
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

  async #askForConsent({ tool, input, source, signal }: WantedCall, { askUser }: ConsentTurn): Promise<void> {
    const described = tool.describe ? await tool.describe(input) : describeByName(tool, input)
    if (!described) return
    const { question, about, details, scope } = described
    const allowance = `${tool.name} ${scope}`
    const allowedAt = this.#allowed.get(allowance)
    // Except for fetches, "always allow" ends when the agent reads foreign text for a later message: that
    // text could be giving the orders now.
    const stillHolds = (given: number) => tool.name === 'web_fetch' || given >= this.#foreignTextReadAt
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
      // Allow no answer in words: a dictation during the question must not count as consent.
      allowCustomInput: false,
      source,
      signal,
    })
    signal.throwIfAborted()
    const answer = outcome.kind === 'answered' && outcome.answer.value
    if (answer === 'always') this.#allowed.set(allowance, this.#messageCount)
    else if (answer !== 'once') {
      this.#refusals++
      throw new RefusedByUser()
    }
  }
}

/** Whether the details of a tool call are so long that the window may show only their beginning. */
const isLong = (text: string) => text.length > 400 || text.split('\n').length > 8

const describeByName = ({ name }: AgentTool, input: unknown): CallDescription => ({
  question: mt('允许 Nuvra Agent 这样做吗？'),
  details: `${name} ${JSON.stringify(input, null, 2)}`,
  scope: name,
})
