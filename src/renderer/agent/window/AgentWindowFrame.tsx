/*
 * Draws the agent's window: a bar with the title and buttons, and below it the chat with an
 * optional hint about the voice hotkey. The buttons keep no state of their own. They send a
 * request to the main process, and the window looks different only once a new snapshot comes in
 * through the props. The conversation comes from the controller that the caller passes in.
 */
import { ChevronDown, ChevronUp, Pin, PinOff, X } from 'lucide-react'
import { Activity } from 'react'
import type { AgentWindowSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { formatAccelerator } from '../../hotkeys/format-accelerator'
import { IconButton } from '../../widgets/IconButton'
import { IS_MAC } from '../../widgets/platform'
import { AgentChatView } from '../chat/AgentChatView'
import type { AgentConversationController } from '../conversation/controller'
import './AgentWindowFrame.css'

interface AgentWindowFrameProps {
  snapshot: AgentWindowSnapshot
  agent: AgentConversationController
}

export function AgentWindowFrame({ snapshot, agent }: AgentWindowFrameProps) {
  const { pinned, collapsed, loggedIn, persona, voiceHotkey } = snapshot
  // Throws unless a `BridgeGate` is rendered above this component.
  const api = useDesktopApi()
  const { t } = useI18n()
  // `||` also covers a title that is empty after trimming, which `??` would let through as a blank
  // heading.
  const title = agent.record?.title.trim() || 'Nuvra Agent'
  // Requests the opposite of the state in the snapshot of this render, so a second call before the
  // next snapshot asks for the same state again. The bar's double click uses it too, but ignores
  // targets inside a button, whose own clicks have already acted.
  const toggleCollapsed = () => void api.agentWindowSetCollapsed(!collapsed)
  return (
    <div className="agent-window" data-collapsed={collapsed}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button for collapsing does the same */}
      <header
        className="agent-window__bar"
        onDoubleClick={({ target }) => (target as Element).closest('button') || toggleCollapsed()}
      >
        <h1 title={title}>{title}</h1>
        <IconButton label={t(collapsed ? '展开' : '折叠')} onClick={toggleCollapsed}>
          {collapsed ? <ChevronDown /> : <ChevronUp />}
        </IconButton>
        <IconButton
          label={t(pinned ? '取消置顶' : '置顶')}
          isPressed={pinned}
          onClick={() => void api.agentWindowSetPinned(!pinned)}
        >
          {pinned ? <Pin fill="currentColor" /> : <PinOff />}
        </IconButton>
        {!IS_MAC && (
          <IconButton label={t('关闭')} onClick={() => void api.agentWindowClose()}>
            <X />
          </IconButton>
        )}
      </header>
      {/*
       * While the window is collapsed, its content is only hidden: a draft stays, and errors that occur
       * meanwhile are shown when it is expanded again.
       */}
      <Activity mode={collapsed ? 'hidden' : 'visible'}>
        <main className="agent-window__body">
          <AgentChatView
            agent={agent}
            showHistory={false}
            loggedIn={loggedIn}
            persona={persona}
            onRequestLogin={() => void api.showMainWindow()}
          />
          {loggedIn && voiceHotkey && <VoiceHint hotkey={formatAccelerator(voiceHotkey, t)} />}
        </main>
      </Activity>
    </div>
  )
}

/**
 * Expects a hotkey already formatted for display. The caller leaves the hint out when the user is
 * signed out or the hotkey is empty.
 */
function VoiceHint({ hotkey }: { hotkey: string }) {
  const { t } = useI18n()
  // `t` gets no value for the placeholder, so it stays in the text and marks where to split.
  // "Press {{hotkey}} to speak" gives "Press " and " to speak", and the key can have its own
  // element wherever a language puts it.
  const [before, after] = t('按 {{hotkey}} 说话').split('{{hotkey}}')
  return (
    <p className="agent-window__hint">
      {before}
      <kbd>{hotkey}</kbd>
      {after}
    </p>
  )
}
