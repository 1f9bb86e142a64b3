/*
 * Draws the agent's window from one snapshot held in React state. The gate inside `BridgeGate`
 * asks for the current snapshot and subscribes to later ones, and both routes end in that same
 * state. The inner component then derives theme, language and view from it. Until a snapshot or
 * its substitute is there, the window stays blank.
 */
import { useEffect, useState } from 'react'
import { deepEqual } from '#shared/snapshot/deep-equal'
import type { AgentWindowSnapshot } from '#shared/snapshot/records'
import { AgentWindowView } from '../../agent/window/AgentWindowView'
import { BridgeGate, useDesktopApi } from '../../base/BridgeGate'
import { I18nProvider, systemLanguage } from '../../base/i18n'
import { AppProviders } from '../AppProviders'
import { useThemePreference } from '../theme'

export default function AgentWindowRoot() {
  return (
    <BridgeGate>
      <AgentSnapshotGate />
    </BridgeGate>
  )
}

/** The agent's window shows this state if the real one can't be loaded, until the next change brings that. */
const unknownSnapshot = (): AgentWindowSnapshot => ({
  uiLocale: { systemLocale: navigator.language, resolved: systemLanguage() },
  conversationId: null,
  pinned: true,
  collapsed: false,
  persona: 'bear',
  loggedIn: false,
  voiceHotkey: '',
})

function AgentSnapshotGate() {
  const api = useDesktopApi()
  const [snapshot, setSnapshot] = useState<AgentWindowSnapshot | null>(null)
  useEffect(() => {
    // Keeps the old object if the contents are equal: React then sees an unchanged state and
    // doesn't draw the window again.
    const show = (next: AgentWindowSnapshot) => setSnapshot(shown => (deepEqual(shown, next) ? shown : next))
    api.agentWindowGetSnapshot().then(show, error => {
      console.error('[nuv-renderer] agentWindowGetSnapshot failed', error)
      // A snapshot that the subscription delivered before the read failed is kept. The substitute
      // only fills a window that has none.
      setSnapshot(shown => shown ?? unknownSnapshot())
    })
    return api.onAgentWindowSnapshot(show)
  }, [api])
  return snapshot && <AgentWindow snapshot={snapshot} />
}

function AgentWindow({ snapshot }: { snapshot: AgentWindowSnapshot }) {
  // The substitute snapshot names no theme, so a window that shows it follows the system's.
  useThemePreference(snapshot.themePreference ?? 'system')
  useEffect(() => {
    document.title = 'Nuvra Agent'
  }, [])
  return (
    <I18nProvider language={snapshot.uiLocale.resolved}>
      <AppProviders>
        <AgentWindowView snapshot={snapshot} />
      </AppProviders>
    </I18nProvider>
  )
}
