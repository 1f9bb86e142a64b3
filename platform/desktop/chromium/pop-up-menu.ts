/// <reference path="./raw-text.d.ts" />
import type {
  AppWindow,
  MenuItem,
  Menus,
  Messages,
  Page,
  Rectangle,
  Screen,
  Size,
  Windows,
} from '../contract'
import menuScript from './page/menu.js?raw'
import { EMPTY_ADDRESS } from './page-scripts'

export const MENU_BRIDGE = 'shell-menu'
export { menuScript }

const CORNER_RADII = { top: 10, bottom: 10 }

interface Services {
  windows: Windows
  messages: Messages
  screen: Pick<Screen, 'displayNearest'>
}

interface OpenMenu {
  items: MenuItem[]
  point: Point
}

type Point = Parameters<Menus['popUp']>[2]

/**
 * A menu in a window of its own, above all others. A closed menu's window stays for the next menu, with an
 * empty shape: the browser takes longer to open a window than a user waits for a menu.
 */
export class PopUpMenu {
  readonly #services: Services
  #owner: AppWindow | null = null
  #window: AppWindow | null = null
  #loaded = Promise.resolve()
  #open: OpenMenu | null = null

  constructor(services: Services) {
    this.#services = services
    const hear = (channel: string, listener: (value: unknown) => void) =>
      services.messages.on(channel, (sender: Page, value) => {
        if (sender === this.#window?.page) listener(value)
      })
    hear('shell:menu-measured', size => void this.#reveal(size as Size))
    hear('shell:menu-chosen', index => this.#choose(index as number))
    hear('shell:menu-closed', () => this.#close())
  }

  prepare(owner: AppWindow): void {
    if (owner !== this.#owner) this.#belongTo(owner)
  }

  show(items: MenuItem[], owner: AppWindow, point: Point): void {
    this.#close()
    this.prepare(owner)
    const open = { items, point }
    this.#open = open
    const rows = items.map(
      ({ type, label, accelerator, enabled = true }) =>
        type !== 'separator' && { label, accelerator, isEnabled: enabled },
    )
    this.#loaded.then(
      () => this.#open === open && this.#window?.page.send('shell:menu', rows),
      () => {},
    )
  }

  #belongTo(owner: AppWindow): void {
    this.#window?.destroy()
    const window = this.#services.windows.create({
      width: 320,
      height: 320,
      frame: false,
      transparent: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      focusable: false,
      show: false,
      page: { bridge: MENU_BRIDGE },
    })
    window.setShape([])
    window.showInactive()
    // Close the menu as soon as it loses the focus: its window still knows which one had the focus before.
    window.onBlur(() => this.#close())
    window.onDismissed(() => this.#close())
    window.onOutdated(() => window.destroy())
    owner.onClosed(() => window.destroy())
    window.onClosed(() => {
      if (this.#window !== window) return
      this.#window = null
      this.#owner = null
      this.#close()
    })
    this.#owner = owner
    this.#window = window
    this.#loaded = window.loadUrl(EMPTY_ADDRESS)
    // If the page can't be loaded, the next menu gets a new window.
    this.#loaded.catch(() => window.destroy())
    window.page.onGone(() => window.destroy())
  }

  async #reveal(size: Size): Promise<void> {
    const { screen } = this.#services
    const window = this.#window
    const open = this.#open
    if (!window || !open) return
    const { point } = open
    window.setBounds({ ...placeMenu(point, size, screen.displayNearest(point).workArea), ...size })
    await window.page.drawn().catch(() => {})
    if (this.#open !== open || window.isDestroyed()) return
    window.setShape([{ x: 0, y: 0, ...size, radius: CORNER_RADII }])
    window.moveToTop()
    window.setFocusable(true)
    window.focus()
  }

  #choose(index: number): void {
    const item = this.#open?.items[index]
    const owner = this.#owner
    // Close the menu first: the item may need the keyboard focus where it was before.
    this.#close()
    item?.click?.(owner)
  }

  #close(): void {
    if (!this.#open) return
    this.#open = null
    this.#window?.setShape([])
    this.#window?.setFocusable(false)
  }
}

/** Places the menu at the pointer, or on the pointer's other side where it would leave the screen. */
function placeMenu({ x, y }: Point, { width, height }: Size, area: Rectangle): Point {
  return {
    x: x + width <= area.x + area.width ? x : Math.max(area.x, x - width),
    y: y + height <= area.y + area.height ? y : Math.max(area.y, y - height),
  }
}
