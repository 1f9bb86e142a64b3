import { type ComponentType, lazy, Suspense, useState } from 'react'

type LoadRoot = () => Promise<{ default: ComponentType }>

/** By a word in the page's hash; the first that matches. Each loads only what its window shows. */
const ROOTS: [word: string, load: LoadRoot][] = [
  ['hud', () => import('./roots/HudWindowRoot')],
  ['dealer-workspace', () => import('./roots/DealerWorkspaceRoot')],
  ['debug', () => import('./roots/DebugWindowRoot')],
  ['', () => import('./MainApp')],
]

export function WindowRouter() {
  const [Root] = useState(() => lazy(ROOTS.find(([word]) => location.hash.includes(word))![1]))
  return (
    <Suspense>
      <Root />
    </Suspense>
  )
}
