// What the pages see of a turn while it runs. Pieces of text go out at once; the record follows in order, and is
// written when a text begins and when it ends.
import { randomUUID } from 'node:crypto'
import type { HomeAgentTimelineItem } from '#shared/agent/records'
import type { EmitAgentEvent } from '../events'
import type { AgentToolEvent, AgentTurnCallbacks } from '../turn/turn'
import type { AnnouncedRecords } from './announced-records'

const PREVIEW_LENGTH = 4_000

type ToolItem = Extract<HomeAgentTimelineItem, { role: 'tool' }>

/** A text that still grows. */
interface Stretch {
  id: string
  createdAt: string
  text: string
}

interface TurnTimelineOptions {
  conversationId: string
  records: AnnouncedRecords
  emit: EmitAgentEvent
  now(): string
}

export class TurnTimeline {
  readonly #options: TurnTimelineOptions
  #answer: Stretch | null = null
  #reasoning: Stretch | null = null
  #changes: Promise<void> = Promise.resolve()

  constructor(options: TurnTimelineOptions) {
    this.#options = options
  }

  /** Only the agent that the user talks to writes text; what the others do is shown too. */
  readonly callbacks: Required<AgentTurnCallbacks> = {
    onTextDelta: (delta, { depth }) => {
      if (depth > 0) return
      if (!this.#answer) {
        this.#closeReasoning()
        this.#answer = this.#begin()
      }
      this.#grow(this.#answer, delta)
    },
    onReasoningDelta: (delta, { depth }) => {
      if (depth > 0) return
      this.#reasoning ??= this.#begin('reasoning')
      this.#grow(this.#reasoning, delta, 'reasoning')
    },
    onToolRoundComplete: ({ depth }) => {
      if (depth > 0) return
      this.#closeReasoning()
      if (this.#answer) this.#write(this.#answer, { presentation: 'intermediate' })
      this.#answer = null
    },
    onToolStart: event => this.#upsert(startedTool(event, this.#options.now())),
    onToolUpdate: ({ timelineId, partialText }) => this.#changeTool(timelineId, output(partialText)),
    onToolEnd: ({ timelineId, resultText, isError }) =>
      this.#changeTool(timelineId, {
        status: isError ? 'failed' : 'success',
        summary: isError ? '执行失败' : '执行完成',
        ...output(resultText),
      }),
  }

  /** For pages that came in the middle. */
  repeatOpenTexts(): void {
    if (this.#reasoning) this.#tell(this.#reasoning, this.#reasoning.text, { kind: 'reasoning', reset: true })
    if (this.#answer) this.#tell(this.#answer, this.#answer.text, { reset: true })
  }

  /** Settles when the record holds everything that has happened. */
  async written(): Promise<void> {
    let awaited: Promise<void>
    do {
      awaited = this.#changes
      await awaited
    } while (awaited !== this.#changes)
  }

  /** Null for a turn without an answer: whatever there was of it stays. */
  async finish(answer: string | null): Promise<void> {
    this.#closeReasoning()
    await this.written()
    const { records, conversationId } = this.#options
    const { text, ...stretch } = this.#answer ?? this.#newStretch()
    this.#answer = null
    const outcome =
      answer === null
        ? ({ content: text, presentation: 'intermediate' } as const)
        : { content: answer, unsent: answer.trim() ? true : undefined }
    await records.upsert(conversationId, { ...stretch, role: 'assistant', ...outcome }, { activeRun: false })
  }

  #newStretch(): Stretch {
    return { id: randomUUID(), createdAt: this.#options.now(), text: '' }
  }

  #begin(presentation?: 'reasoning'): Stretch {
    const stretch = this.#newStretch()
    this.#write(stretch, { streaming: true, presentation })
    return stretch
  }

  #grow(stretch: Stretch, delta: string, kind?: 'reasoning'): void {
    stretch.text += delta
    this.#tell(stretch, delta, { kind })
  }

  #tell({ id: itemId }: Stretch, delta: string, more: { kind?: 'reasoning'; reset?: true }): void {
    const { emit, conversationId } = this.#options
    emit('agentStreamDelta', { conversationId, itemId, delta, ...more })
  }

  #closeReasoning(): void {
    if (!this.#reasoning) return
    const { text, ...stretch } = this.#reasoning
    this.#write({ ...stretch, text: text.trim() }, { presentation: 'reasoning' })
    this.#reasoning = null
  }

  #write(
    { id, createdAt, text: content }: Stretch,
    more: { streaming?: true; presentation?: 'reasoning' | 'intermediate' },
  ): void {
    this.#upsert({ id, createdAt, role: 'assistant', content, ...more })
  }

  #upsert(item: HomeAgentTimelineItem): void {
    const { records, conversationId } = this.#options
    this.#change(() => records.upsert(conversationId, item))
  }

  #changeTool(id: string, change: Partial<ToolItem>): void {
    const { records, conversationId } = this.#options
    this.#change(() =>
      records.changeItems(conversationId, item =>
        item.id === id && item.role === 'tool' ? { ...item, ...change } : item,
      ),
    )
  }

  /** Whatever can't be written is missing in the record; the turn goes on. */
  #change(change: () => Promise<void>): void {
    this.#changes = this.#changes
      .then(change)
      .catch(error => console.error('[nuv] Vantu timeline update failed', error))
  }
}

function startedTool({ timelineId, toolName, input, source }: AgentToolEvent, createdAt: string): ToolItem {
  const command = JSON.stringify(input)
  return {
    id: timelineId,
    createdAt,
    role: 'tool',
    toolName,
    summary: source.depth > 0 ? `${source.name} 正在执行` : '正在执行',
    status: 'running',
    command: command === '{}' ? undefined : preview(command),
    agentName: source.name,
    agentDepth: source.depth,
  }
}

/** An empty text takes nothing away from what was shown before. */
const output = (text: string): Partial<ToolItem> => (text ? { stdoutPreview: preview(text) } : {})

const preview = (text: string) =>
  text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH - 3)}...` : text
