import { Paperclip } from 'lucide-react'
import { memo } from 'react'
import type { HomeAgentBreakOff } from '#shared/agent/records'
import { useI18n } from '../../base/i18n'
import { AgentAnswer } from '../answer/AgentAnswer'
import type { useCopying } from '../answer/useCopying'
import { readAttachmentMessage } from '../composer/attachments'
import { AgentProcessSummary } from '../trace/AgentProcessSummary'
import { AgentLiveTrace } from '../trace/AgentTraceTimeline'
import { type AgentTurn, type AssistantItem, brokenOffAnswer, isUnchanged } from './turns'

/**
 * Translation keys that say why a turn ended early. The conversation keeps what was begun, so the agent goes
 * on when the user says "continue".
 */
const BREAK_OFFS: Record<HomeAgentBreakOff, string> = {
  length: '回答太长，到这里中断了。说“继续”就会接着写。',
  steps: '步骤太多，先停在这里。说“继续”就会接着做。',
  closed_window: '窗口关闭后就停在这里了。说“继续”就会接着做。',
}

interface AgentTurnViewProps {
  turn: AgentTurn
  /** True for the last turn while its answer is awaited or arriving. */
  isRunning: boolean
  textOf: (item: AssistantItem) => string
  copying: ReturnType<typeof useCopying>
}

export const AgentTurnView = memo(TurnView, looksTheSame)

function TurnView({ turn, isRunning, textOf, copying }: AgentTurnViewProps) {
  const { user, traceItems, streamingFinal, final } = turn
  const { t } = useI18n()
  // The incomplete answer of a stopped turn stays in its place, since the user may be reading it.
  const brokenOff = isRunning ? undefined : brokenOffAnswer(turn)
  const answer = streamingFinal ?? final ?? brokenOff
  const answerText = answer ? textOf(answer) : ''
  const Trace = isRunning && !final ? AgentLiveTrace : AgentProcessSummary
  return (
    <section className="agent-turn">
      {user && <UserMessage content={user.content} />}
      <Trace items={brokenOff ? traceItems.slice(0, -1) : traceItems} textOf={textOf} />
      {answer && answerText && (
        <AgentAnswer
          id={answer.id}
          text={answerText}
          isComplete={!answer.streaming}
          isCopied={copying.copiedId === answer.id}
          onCopy={copying.copy}
        />
      )}
      {!isRunning && turn.brokenOffBy && (
        <p className="agent-turn__break-off">{t(BREAK_OFFS[turn.brokenOffBy])}</p>
      )}
      {isRunning && !answerText && <p className="agent-turn__thinking">{t('思考中…')}</p>}
    </section>
  )
}

const UserMessage = memo(({ content }: { content: string }) => {
  const { text, fileNames } = readAttachmentMessage(content)
  return (
    <div className="agent-turn__message selectable">
      {text && <p>{text}</p>}
      {fileNames.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two files can have the same name
        <p key={index} className="agent-turn__file">
          <Paperclip aria-hidden />
          {name}
        </p>
      ))}
    </div>
  )
})

/** True when a turn looks the same as before: then it doesn't render with every step of the last turn. */
function looksTheSame(before: AgentTurnViewProps, now: AgentTurnViewProps): boolean {
  return (
    isUnchanged(now.turn, before.turn) &&
    now.isRunning === before.isRunning &&
    now.textOf === before.textOf &&
    now.copying === before.copying
  )
}
