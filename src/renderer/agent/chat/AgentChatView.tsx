import { Feather, PanelLeftOpen } from 'lucide-react'
import { useCallback, useDeferredValue, useMemo, useRef, useState } from 'react'
import type { HomeAgentPromptContext } from '#shared/agent/records'
import type { NuvPersona } from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { PageSidebar } from '../../widgets/PageSidebar'
import { useWindowEvent } from '../../widgets/useWindowEvent'
import { useCopying } from '../answer/useCopying'
import { AgentComposer } from '../composer/AgentComposer'
import { ByokReasoningPicker } from '../composer/ByokReasoningPicker'
import type { AgentConversationController } from '../conversation/controller'
import { AgentHistoryPanel } from '../history/AgentHistoryPanel'
import { AgentInteractionCard } from './AgentInteractionCard'
import { AgentTurnView } from './AgentTurnView'
import { appendDictatedText } from './dictated-text'
import { type AssistantItem, groupAgentTurns } from './turns'
import { useErrorToasts } from './useErrorToasts'
import { useReadingPosition } from './useReadingPosition'
import './AgentChatView.css'

const TURNS_RENDERED_FIRST = 2

interface AgentChatViewProps {
  agent: AgentConversationController
  /** Whether this view has the list of conversations, and the shortcut that starts a new one. */
  showHistory?: boolean
  loggedIn: boolean
  persona: NuvPersona
  promptContext?: HomeAgentPromptContext
  onRequestLogin?: () => void
  /** Called before a message is sent, and before a conversation from the list is opened. */
  onConversationOpened?: () => void
  onNewConversation?: () => void
  /** Starts a dictation, or ends it and resolves to its text. `null` means that there is no text (yet). */
  onVoiceInput?: () => Promise<string | null>
  voiceActive?: boolean
  voiceDisabled?: boolean
}

/** A conversation with the agent, with the text field for the next message. */
export function AgentChatView(props: AgentChatViewProps) {
  const { agent, showHistory = true, loggedIn, onRequestLogin, onConversationOpened } = props
  const { record, streamDeltas, sending } = agent
  const { t } = useI18n()
  const thread = useRef<HTMLDivElement>(null)
  const copying = useCopying()
  const items = record?.items
  const turns = useMemo(() => groupAgentTurns(items ?? []), [items])
  // Of a long conversation, only the last turns are rendered at first. The others follow in the background,
  // while the page already responds to the user.
  const isDrawnWhole = useDeferredValue(record?.conversationId, '') === record?.conversationId
  const drawnTurns = useMemo(
    () => (isDrawnWhole ? turns : turns.slice(-TURNS_RENDERED_FIRST)),
    [isDrawnWhole, turns],
  )
  const textOf = useCallback(
    ({ id, content }: AssistantItem) => content || (streamDeltas.get(id) ?? ''),
    [streamDeltas],
  )
  const isRunning = sending || Boolean(record?.activeRun)
  // Several agents that work together can ask at the same time. The user gets their questions one by one.
  const question = items
    ?.filter(item => item.role === 'interaction')
    .find(({ status }) => status === 'pending')

  const send = (message: string) => {
    onConversationOpened?.()
    return agent.send(message, 'auto', props.persona, props.promptContext)
  }
  useErrorToasts({ agent, lastTurn: turns.at(-1), onRetry: message => void send(message) })
  useReadingPosition(thread, drawnTurns, streamDeltas)

  return (
    <div className="agent-chat">
      {showHistory && <ChatHistory {...props} />}
      <div className="agent-chat__conversation">
        <div ref={thread} className="agent-chat__thread">
          {drawnTurns.map((turn, index) => {
            const isLast = index === drawnTurns.length - 1
            return (
              <AgentTurnView
                key={turn.id}
                turn={turn}
                isRunning={isRunning && isLast}
                // `textOf` changes with every word that arrives. Earlier turns get a constant function, so
                // that they don't render again.
                textOf={isLast ? textOf : writtenText}
                copying={copying}
              />
            )
          })}
          {turns.length === 0 && (
            <div className="agent-chat__nothing">
              <Feather size={22} strokeWidth={1.5} aria-hidden />
              <p>{t('新的一页。说事。')}</p>
            </div>
          )}
        </div>
        {/* Screen readers announce only complete answers: with every new word they would start again. */}
        <p role="status" className="agent-chat__spoken">
          {!isRunning && turns.at(-1)?.final?.content}
        </p>
        {loggedIn ? (
          <footer className="agent-chat__footer">
            {question && (
              <AgentInteractionCard
                key={question.id}
                item={question}
                onAnswer={agent.answerInteraction}
                onDismiss={agent.dismissInteraction}
              />
            )}
            <ChatComposer
              {...props}
              placeholder={t(turns.length > 0 ? '接着说…' : '说事，别铺垫。')}
              onSend={send}
              // When the agent's question disappears, the text field gets the focus back.
              autoFocus={!question}
            />
          </footer>
        ) : (
          <footer className="agent-chat__footer">
            <Button variant="primary" size="lg" onClick={onRequestLogin}>
              {t('登录后使用 Nuvra Agent')}
            </Button>
          </footer>
        )}
      </div>
    </div>
  )
}

const writtenText = ({ content }: AssistantItem) => content

interface ChatComposerProps extends AgentChatViewProps {
  placeholder: string
  autoFocus: boolean
  onSend: (message: string) => Promise<boolean>
}

function ChatComposer({
  agent,
  placeholder,
  autoFocus,
  onSend,
  onVoiceInput,
  voiceActive,
  voiceDisabled,
}: ChatComposerProps) {
  const [draft, setDraft] = useState('')
  const send = async (composed = draft) => {
    const message = composed.trim()
    if (!message) return
    setDraft('')
    // A message that couldn't be sent returns to the text field, unless the user has typed another one there.
    if (!(await onSend(message))) setDraft(current => current || message)
  }
  const dictate = async () => {
    const dictated = await onVoiceInput!()
    setDraft(current => appendDictatedText(current, dictated ?? ''))
  }
  return (
    <AgentComposer
      value={draft}
      onChange={setDraft}
      onSend={message => void send(message)}
      onStop={agent.stop}
      sending={agent.sending}
      placeholder={placeholder}
      autoFocus={autoFocus}
      onVoiceInput={onVoiceInput && (() => void dictate())}
      voiceActive={voiceActive}
      voiceDisabled={voiceDisabled}
      controls={<ByokReasoningPicker />}
    />
  )
}

function ChatHistory({ agent, onConversationOpened, onNewConversation }: AgentChatViewProps) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const startNew = () => {
    agent.startNew()
    onNewConversation?.()
  }
  useWindowEvent('keydown', event => {
    if (event.key.toLowerCase() !== 'e' || !event.metaKey || event.ctrlKey || event.altKey || event.shiftKey)
      return
    event.preventDefault()
    startNew()
  })
  if (!isOpen) {
    return (
      <IconButton
        className="agent-chat__show-history"
        label={t('显示消息记录')}
        onClick={() => setOpen(true)}
      >
        <PanelLeftOpen />
      </IconButton>
    )
  }
  return (
    <PageSidebar>
      <AgentHistoryPanel
        agent={agent}
        onOpen={id => {
          onConversationOpened?.()
          void agent.openConversation(id)
        }}
        onNew={startNew}
        onToggleHistory={() => setOpen(false)}
      />
    </PageSidebar>
  )
}
