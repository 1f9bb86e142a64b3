import { useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import type { BridgeApi } from '#shared/desktop-api'
import type { AppSnapshot } from '#shared/records/snapshot'
import { htmlToPlainText } from '#shared/text/html'

declare const nuv: BridgeApi

/** The newest snapshot, in its plainest form. */
function Notes() {
  const [snapshot, setSnapshot] = useState<AppSnapshot | null>(null)
  useEffect(() => {
    const stopListening = nuv.onSnapshot(setSnapshot)
    void nuv.getSnapshot().then(setSnapshot)
    return stopListening
  }, [])
  return (
    <main lang={snapshot?.uiLocale.resolved}>
      <h1>Nuvra</h1>
      {snapshot?.notes.map(({ sessionId, finalText }) => (
        <article key={sessionId} style={{ whiteSpace: 'pre-line' }}>
          {htmlToPlainText(finalText)}
        </article>
      ))}
    </main>
  )
}

// The HUD has nothing to show yet.
if (!location.hash) createRoot(document.getElementById('root')!).render(<Notes />)
