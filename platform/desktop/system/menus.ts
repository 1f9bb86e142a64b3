import type { AppWindow, MenuItem, Menus, Tray } from '../contract'
import { SystemTray } from './tray'

/** Shows context menus, which open at a point of the screen. */
export type PopUps = Pick<Menus, 'popUp' | 'preparePopUp'>

/** Creates tray icons and shows context menus. An application menu is only stored: only macOS shows it. */
export class SystemMenus implements Menus {
  readonly popUp: Menus['popUp']
  readonly preparePopUp: Menus['preparePopUp']
  readonly #name: string
  readonly #focusedWindow: () => AppWindow | null
  readonly #trays = new Set<SystemTray>()
  #applicationMenu: MenuItem[] | null = null

  constructor(name: string, focusedWindow: () => AppWindow | null, popUps: PopUps) {
    this.popUp = popUps.popUp
    this.preparePopUp = popUps.preparePopUp
    this.#name = name
    this.#focusedWindow = focusedWindow
  }

  setApplicationMenu(items: MenuItem[] | null): void {
    this.#applicationMenu = items
  }

  applicationMenu(): MenuItem[] | null {
    return this.#applicationMenu
  }

  createTray({ icon, tooltip = '' }: { icon: string; tooltip?: string }): Tray {
    const tray = new SystemTray(this.#name, icon, tooltip, this.#focusedWindow)
    this.#trays.add(tray)
    return tray
  }

  close(): void {
    for (const tray of this.#trays) tray.destroy()
  }
}
