import { type ComponentType, lazy, useState } from 'react'
import { loadedCode } from './loaded-code'

/** The code of a view. It is loaded when the view is first shown, or when the user is about to open it. */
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

/** Renders a view: directly if its code is loaded, since React delays `lazy` code by a third of a second. */
export function LoadedView({ code }: { code: ViewCode }) {
  const [View] = useState(() => code.view)
  return <View />
}
