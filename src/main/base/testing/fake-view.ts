import type { Rectangle, View, ViewOptions } from '#desktop/contract'
import { FakeWebPage } from './fake-pages'
import type { FakeWindow } from './fake-windows'

export class FakeView implements View {
  readonly page: FakeWebPage
  readonly options: ViewOptions
  readonly #window: FakeWindow
  #bounds: Rectangle
  isShown: boolean
  shape: Rectangle[] | null = null
  cornerRadius = 0
  backgroundColor: string | undefined

  constructor(id: number, options: ViewOptions, window: FakeWindow) {
    this.page = new FakeWebPage(id)
    this.options = options
    this.#window = window
    this.#bounds = { ...options.bounds }
    this.isShown = options.show ?? true
    this.backgroundColor = options.backgroundColor
  }

  bounds = () => ({ ...this.#bounds })
  setBounds(bounds: Rectangle): void {
    this.#bounds = { ...bounds }
  }
  screenBounds(): Rectangle | null {
    if (!this.isShown || this.page.isDestroyed()) return null
    const { x, y } = this.#window.bounds()
    return { ...this.#bounds, x: this.#bounds.x + x, y: this.#bounds.y + y }
  }
  isSeenAt = async () => this.isShown
  show(): void {
    this.isShown = true
  }
  hide(): void {
    this.isShown = false
  }
  moveToTop(): void {
    this.#window.raise(this)
  }
  setBackgroundColor(color: string): void {
    this.backgroundColor = color
  }
  setCornerRadius(pixels: number): void {
    this.cornerRadius = pixels
  }
  setShape(boxes: Rectangle[] | null): void {
    this.shape = boxes
  }
  close(): void {
    this.page.state = 'destroyed'
    this.#window.drop(this)
  }
}
