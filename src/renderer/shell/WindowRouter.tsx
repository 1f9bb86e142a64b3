import { type ComponentType, lazy, useState } from 'react'

/** By a word in the page's hash; the first that matches. Each loads only what its window shows. */
const ROOTS: [word: string, Root: ComponentType][] = [
  ['hud', lazy(() => import('./roots/HudWindowRoot'))],
  ['dealer-workspace', lazy(() => import('./roots/DealerWorkspaceRoot'))],
  ['debug', lazy(() => import('./roots/DebugWindowRoot'))],
  ['', lazy(() => import('./MainApp'))],
]

export function WindowRouter() {
  const [Root] = useState(() => ROOTS.find(([word]) => location.hash.includes(word))![1])
  return <Root />
}
