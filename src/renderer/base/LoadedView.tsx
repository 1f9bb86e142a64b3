import { type ComponentType, lazy, useState } from 'react'
import { loadedCode } from './loaded-code'

/** The code of a view, which comes when it is first shown, or before, when somebody is about to open it. */
export class ViewCode {
  readonly load: () => Promise<{ default: ComponentType }>
  readonly #lazyView: ComponentType
  #view: ComponentType | null = null

  constructor(load: () => Promise<{ default: ComponentType }>) {
    this.load = loadedCode(async () => {
      const module = await load()
      this.#view = module.default
      return module
    })
    this.#lazyView = lazy(this.load)
  }

  prefetch = (): void => void this.load().catch(() => {})

  get view(): ComponentType {
    return this.#view ?? this.#lazyView
  }
}

/** React holds back for a third of a second what it had to wait for, so it doesn't wait for code that is here. */
export function LoadedView({ code }: { code: ViewCode }) {
  const [View] = useState(() => code.view)
  return <View />
}
