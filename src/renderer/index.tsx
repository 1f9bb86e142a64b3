import { createRoot } from 'react-dom/client'
import { prepareDocument, silenceConsole } from './shell/boot'
import { RootErrorBoundary } from './shell/RootErrorBoundary'
import { WindowRouter } from './shell/WindowRouter'
import './styles/base.css'

silenceConsole()
prepareDocument(location)
createRoot(document.getElementById('root')!).render(
  <RootErrorBoundary>
    <WindowRouter />
  </RootErrorBoundary>,
)
