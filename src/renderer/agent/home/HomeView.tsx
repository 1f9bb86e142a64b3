/*
 * Switches the agent's home page between a start screen with a text field and the chat view, next
 * to a history sidebar that can be collapsed. What is shown follows from `place`, the user's last
 * move, together with the state of `agent`, and `showsConversation` decides between them. A
 * message sent from the start screen leaves the open conversation first, then shows the chat, and
 * comes back as a draft if sending fails. The text field's draft, the dictation and the keyboard
 * shortcuts are handled here too.
 */
import { PanelLeftOpen } from 'lucide-react'
import { lazy, Suspense, useEffect, useState } from 'react'
import { useI18n } from '../../base/i18n'
import { loadedCode } from '../../base/loaded-code'
import { useSnapshot } from '../../base/snapshots'
import { IconButton } from '../../widgets/IconButton'
import { PageSidebar } from '../../widgets/PageSidebar'
import { useWindowEvent } from '../../widgets/useWindowEvent'
import { appendDictatedText } from '../chat/dictated-text'
import { AgentComposer } from '../composer/AgentComposer'
import { ByokReasoningPicker } from '../composer/ByokReasoningPicker'
import type { AgentConversationController } from '../conversation/controller'
import { AgentHistoryPanel } from '../history/AgentHistoryPanel'
import { buildPersonalizationPayload } from '../personalization/personalization'
import { usePersonalization } from '../personalization/usePersonalization'
import { DictationStrip } from './DictationStrip'
import { pickDailyPlaceholder } from './daily-placeholder'
import { PersonaHero } from './PersonaHero'
import { type HomePlace, showsConversation } from './shows-conversation'
import { useComposerDictation } from './useComposerDictation'
import './HomeView.css'

/**
 * `lazy` needs a module with a default export, but the chat view is a named one, so it is wrapped.
 */
const loadChatView = loadedCode(async () => ({
  default: (await import('../chat/AgentChatView')).AgentChatView,
}))
const AgentChatView = lazy(loadChatView)

interface HomeViewProps {
  agent: AgentConversationController
  /** Changes when the user selects this page although it is shown. The page then returns to its start. */
  resetSeq: number
  onNavigate: (page: 'account') => void
}

/** The agent's home page: the list of conversations, and the open one or a text field for a new one. */
export function HomeView({ agent, resetSeq, onNavigate }: HomeViewProps) {
  const { t } = useI18n()
  const isSignedIn = useSnapshot(({ auth }) => auth.status === 'authenticated')
  const promptContext = buildPersonalizationPayload(usePersonalization({ notifyLoadErrors: false }))
  const dictation = useComposerDictation()
  // Chosen once per mount, so the text doesn't change under the user when midnight passes.
  const [placeholder] = useState(() => pickDailyPlaceholder())
  const [isHistoryShown, setHistoryShown] = useState(true)
  const [place, setPlace] = useState<HomePlace>('start')
  const [draft, setDraft] = useState('')
  const [seenReset, setSeenReset] = useState(resetSeq)
  // Starts loading the chat view while the start screen is shown, so that opening a conversation
  // needn't wait for it. A failure is ignored at this point, as nothing may need the view yet.
  useEffect(() => void loadChatView().catch(() => {}), [])

  // `place` alone doesn't settle this. At 'start' an open conversation is still shown, and at
  // 'new' one appears when it has a pending question.
  const isConversationShown = showsConversation(place, agent)
  const goTo = (next: HomePlace) => {
    setPlace(next)
    setDraft('')
  }
  // Setting state during rendering makes React render again before it shows the outdated page.
  // `seenReset` has to be updated as well, or this would repeat without end: when `resetSeq` goes
  // from 3 to 4, the next pass compares 4 with 4 and moves on. On mounting both are equal, so
  // nothing is reset.
  if (resetSeq !== seenReset) {
    setSeenReset(resetSeq)
    goTo('start')
  }

  const startNew = () => {
    // A conversation that isn't visible here may run in another window: it is left without being stopped.
    if (isConversationShown) agent.startNew()
    else agent.leaveConversation()
    goTo('new')
  }
  const send = async (composed = draft) => {
    const message = composed.trim()
    if (!message) return
    // Checked before anything is cleared, so a user who isn't signed in keeps the draft.
    if (!isSignedIn) return onNavigate('account')
    // The message is meant for a new conversation. Without this step it would go to the one that
    // is still open but not visible, whose turn may be running and isn't stopped here.
    agent.leaveConversation()
    goTo('conversation')
    // Resolves when the whole turn has ended, so the user may have moved on or typed by then.
    if (await agent.send(message, 'auto', 'bear', promptContext)) return
    // A message that couldn't be sent returns to the text field, unless the user has typed another one there.
    setPlace('start')
    // `draft` in this closure dates from before the wait, hence the updater, which sees the
    // current text.
    setDraft(current => current || message)
  }
  const dictate = async () => {
    const dictated = await dictation.toggle('home')
    // Dictating takes a while too, so the text is added to the draft as it is now. No result
    // counts as an empty text.
    setDraft(current => appendDictatedText(current, dictated ?? ''))
  }

  useWindowEvent('keydown', event => {
    const { code, metaKey, ctrlKey, shiftKey, altKey } = event
    // Either Ctrl or the Meta key will do on any platform, but Shift or Alt rules the shortcut
    // out, so Ctrl+Shift+B isn't taken. `code` names the physical key, whatever the keyboard
    // layout.
    if (!(metaKey || ctrlKey) || shiftKey || altKey) return
    if (code === 'KeyB') setHistoryShown(!isHistoryShown)
    else if (code === 'KeyE') startNew()
    else return
    // Reached for the two handled keys only. Other combinations keep their usual effect.
    event.preventDefault()
  })

  return (
    <div className="home">
      <PageSidebar aria-label={t('历史对话')} collapsed={!isHistoryShown}>
        <AgentHistoryPanel
          agent={agent}
          onOpen={id => {
            // Set before loading, so that the chat view appears at once instead of after the
            // record has come.
            setPlace('conversation')
            void agent.openConversation(id)
          }}
          onNew={startNew}
          onToggleHistory={() => setHistoryShown(false)}
        />
      </PageSidebar>
      <div className="home__main">
        {!isHistoryShown && (
          <IconButton
            className="home__show-history"
            label={t('显示消息记录')}
            aria-expanded={false}
            onClick={() => setHistoryShown(true)}
          >
            <PanelLeftOpen />
          </IconButton>
        )}
        {isConversationShown ? (
          <Suspense>
            <AgentChatView
              agent={agent}
              showHistory={false}
              loggedIn={isSignedIn}
              persona="bear"
              promptContext={promptContext}
              onRequestLogin={() => onNavigate('account')}
              onConversationOpened={() => setPlace('conversation')}
              onNewConversation={() => goTo('new')}
              onVoiceInput={() => dictation.toggle('chat')}
              voiceActive={dictation.activeComposer === 'chat'}
              voiceDisabled={dictation.isDisabled}
            />
          </Suspense>
        ) : (
          <div className="home__start">
            <PersonaHero />
            <AgentComposer
              value={draft}
              onChange={setDraft}
              onSend={message => void send(message)}
              // No stop button: a turn that runs meanwhile belongs to a conversation that isn't visible.
              sending={false}
              onStop={agent.stop}
              disabled={!isSignedIn}
              autoFocus
              placeholder={t(placeholder)}
              controls={<ByokReasoningPicker />}
              onVoiceInput={() => void dictate()}
              voiceActive={dictation.activeComposer === 'home'}
              voiceDisabled={dictation.isDisabled}
            />
            <DictationStrip
              isDictating={dictation.isDictating}
              isSignedIn={isSignedIn}
              onOpenAccount={() => onNavigate('account')}
            />
          </div>
        )}
      </div>
    </div>
  )
}
