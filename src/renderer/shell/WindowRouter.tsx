import { type ComponentType, lazy } from 'react'

type LoadRoot = () => Promise<{ default: ComponentType }>

/** Each window's root component, by the first word that is in the page's hash. It loads only its own code. */
const ROOTS: [word: string, load: LoadRoot][] = [
  ['capsule', () => import('./roots/CapsuleWindowRoot')],
  ['hud', () => import('./roots/HudWindowRoot')],
  ['agent-window', () => import('./roots/AgentWindowRoot')],
  ['dealer-workspace', () => import('./roots/DealerWorkspaceRoot')],
  ['dealer-overlay', () => import('./roots/DealerOverlayRoot')],
  ['debug', () => import('./roots/DebugWindowRoot')],
  ['', () => import('./MainApp')],
]

// Loads the window's code now: the first render may come late, after the browser has painted an empty page.
const root = ROOTS.find(([word]) => location.hash.includes(word))![1]()
// The first render waits for the font: replacing a fallback font would move everything a moment later.
const letters = document.fonts.load('1em "Geist Variable"', 'A').catch(() => {})
const Root = lazy(async () => {
  await letters
  return root
})

export function WindowRouter() {
  return <Root />
}
