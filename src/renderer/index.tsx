import { startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { prepareDocument, silenceConsole } from './shell/boot'
import { RootErrorBoundary } from './shell/RootErrorBoundary'
import { WindowRouter } from './shell/WindowRouter'
import './styles/base.css'

silenceConsole()
prepareDocument(location)
// In a transition, React waits for the window's code. Any fallback would stay visible for at least 300 ms.
startTransition(() =>
  createRoot(document.getElementById('root')!).render(
    <RootErrorBoundary>
      <WindowRouter />
    </RootErrorBoundary>,
  ),
)
