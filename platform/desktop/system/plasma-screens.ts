import type { Reply } from 'x11'
import { isKde } from '../../wayland/desktop-name'
import type { X11Connection } from '../../x11/connection'
import { isInsideWayland } from '../../x11/wayland'
import type { Rectangle } from '../contract'
import { callMethod, type MessageBus, openMessageBus } from './message-bus'

type Place = Pick<Rectangle, 'x' | 'y'>

interface OutputsExtension {
  GetScreenResourcesCurrent(root: number, reply: Reply<{ outputs: number[] }>): void
  GetOutputInfo(output: number, time: number, reply: Reply<{ name: string; crtc: number }>): void
  GetCrtcInfo(crtc: number, time: number, reply: Reply<Place>): void
}

const PANELS = {
  destination: 'org.kde.plasmashell',
  path: '/StrutManager',
  interface: 'org.kde.PlasmaShell.StrutManager',
}
const WINDOWS = { destination: 'org.kde.KWin', path: '/KWin', interface: 'org.kde.KWin' }

/**
 * Finds out where Plasma's panels are and which screen is active. On Wayland, Plasma doesn't report this to
 * X11 programs over the display.
 */
export class PlasmaScreens {
  readonly #connection: X11Connection
  readonly #bus: MessageBus
  #activeScreen = -1

  private constructor(connection: X11Connection, bus: MessageBus) {
    this.#connection = connection
    this.#bus = bus
  }

  /** Connects to Plasma. Resolves to `null` on all desktops except Plasma on Wayland. */
  static async open(connection: X11Connection): Promise<PlasmaScreens | null> {
    const bus = isInsideWayland() && isKde() ? await openMessageBus('session') : null
    return bus && new PlasmaScreens(connection, bus)
  }

  /** Index of the screen on which the user was working at the last call of `look`; -1 if unknown. */
  get activeScreen(): number {
    return this.#activeScreen
  }

  /**
   * Resolves to the area of each screen that the panels leave free, in page pixels; `undefined` for a screen
   * while Plasma has no panels yet.
   */
  async look(screens: Place[]): Promise<(Rectangle | undefined)[]> {
    const names = await this.#namesOfScreens()
    const nameOf = ({ x, y }: Place) => names.find(({ place }) => place.x === x && place.y === y)?.name
    const active = await this.#ask({ ...WINDOWS, member: 'activeOutputName' })
    this.#activeScreen = screens.findIndex(screen => nameOf(screen) === active)
    return Promise.all(
      screens.map(async screen => {
        const method = {
          ...PANELS,
          member: 'availableScreenRect',
          signature: 's',
          body: [nameOf(screen) ?? ''],
        }
        const area = (await this.#ask(method)) as [number, number, number, number] | undefined
        return area && { x: area[0], y: area[1], width: area[2], height: area[3] }
      }),
    )
  }

  async #ask(method: Parameters<typeof callMethod>[1]): Promise<unknown> {
    // Errors are ignored: after a login, calls fail until Plasma has started its panels.
    const [answer] = await callMethod(this.#bus, method).catch(() => [])
    return answer
  }

  async #namesOfScreens(): Promise<{ name: string; place: Place }[]> {
    const { root } = this.#connection
    const extension = await this.#connection.extension<OutputsExtension>('randr')
    const { outputs } = await this.#connection.ask<{ outputs: number[] }>(reply =>
      extension.GetScreenResourcesCurrent(root, reply),
    )
    const named = outputs.map(async output => {
      const { name, crtc } = await this.#connection.ask<{ name: string; crtc: number }>(reply =>
        extension.GetOutputInfo(output, 0, reply),
      )
      const isOn = crtc !== 0
      const place =
        isOn && (await this.#connection.ask<Place>(reply => extension.GetCrtcInfo(crtc, 0, reply)))
      return place ? [{ name, place }] : []
    })
    return (await Promise.all(named)).flat()
  }
}
