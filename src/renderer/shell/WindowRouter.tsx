import { type ComponentType, lazy } from 'react'

type LoadRoot = () => Promise<{ default: ComponentType }>

/** By a word in the page's hash; the first that matches. Each loads only what its window shows. */
const ROOTS: [word: string, load: LoadRoot][] = [
  ['capsule', () => import('./roots/CapsuleWindowRoot')],
  ['hud', () => import('./roots/HudWindowRoot')],
  ['agent-window', () => import('./roots/AgentWindowRoot')],
  ['dealer-workspace', () => import('./roots/DealerWorkspaceRoot')],
  ['dealer-overlay', () => import('./roots/DealerOverlayRoot')],
  ['debug', () => import('./roots/DebugWindowRoot')],
  ['', () => import('./MainApp')],
]

// Asked for at once: the browser may paint an empty page before the first rendering, which would ask for it too late.
const root = ROOTS.find(([word]) => location.hash.includes(word))![1]()
// The first picture waits for its letters: others in their place would move everything a moment later.
const letters = document.fonts.load('1em "Geist Variable"', 'A').catch(() => {})
const Root = lazy(async () => {
  await letters
  return root
})

export function WindowRouter() {
  return <Root />
}
