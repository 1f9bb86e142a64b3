import type { AppWindow, MenuItem, Tray, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import { type ShownTray, showTray } from './status-notifier'

/** An icon with a menu in the desktop's panel. Without a panel, code can still choose the menu items. */
export class SystemTray implements Tray {
  readonly #clicked = new Listeners()
  readonly #shown: Promise<ShownTray | null>
  #tooltip: string
  #items: MenuItem[] = []

  constructor(name: string, icon: string, tooltip: string, focusedWindow: () => AppWindow | null) {
    this.#tooltip = tooltip
    this.#shown = showTray({
      name,
      icon,
      tooltip: () => this.#tooltip,
      menu: () => this.#items,
      activate: () => this.#clicked.emit(),
      choose: item => item.click?.(focusedWindow()),
    }).catch(() => null)
  }

  setTooltip(text: string): void {
    this.#tooltip = text
    void this.#shown.then(shown => shown?.tooltipChanged())
  }

  setMenu(items: MenuItem[]): void {
    this.#items = items
    void this.#shown.then(shown => shown?.menuChanged())
  }

  menu(): MenuItem[] {
    return this.#items
  }

  onClick(listener: () => void): Unsubscribe {
    return this.#clicked.add(listener)
  }

  destroy(): void {
    void this.#shown.then(shown => shown?.remove())
  }
}
