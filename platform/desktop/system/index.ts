import type { Application, AppWindow, Desktop } from '../contract'

/** What the composing shell knows and this half of the desktop layer needs. */
export interface SystemOptions {
  /** The application's name: names its folder under the application data. */
  name: string
  /** The folder that `folder('resources')` reports. */
  resources: string
  /** The X display, such as ":0"; null when there is none. */
  display: string | null
  /** Told to the click of a tray item. */
  focusedWindow: () => AppWindow | null
}

export type SystemApplication = Pick<
  Application,
  'folder' | 'setUserDataFolder' | 'requestSingleInstance' | 'onSecondInstance'
>

export interface SystemServices
  extends Pick<
    Desktop,
    | 'menus'
    | 'dialogs'
    | 'shortcuts'
    | 'screen'
    | 'power'
    | 'network'
    | 'permissions'
    | 'clipboard'
    | 'vault'
    | 'images'
    | 'outside'
  > {
  app: SystemApplication
  /**
   * Learns what must later be answered at once (the displays, the pointer, the keyboard). Await it before
   * `whenReady` answers; until then nothing here touches the desktop. Rejects when the display is not there.
   */
  start(): Promise<void>
  /** Gives up the keys, the lock and the connections. What was copied stays on the clipboard where it can. */
  close(): Promise<void>
}

export type CreateSystemServices = (options: SystemOptions) => SystemServices
