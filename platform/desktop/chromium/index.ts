import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Desktop } from '../contract'
import type { CreateSystemServices } from '../system'
import { createUpdates, type UpdateSource } from '../updater'
import { ChromiumApplication } from './application'
import { Browser, startFailure } from './browser'
import { MessageRouter } from './messages'
import { PAGE_HOST } from './page-scripts'
import { MENU_BRIDGE, menuScript, PopUpMenu } from './pop-up-menu'
import { prepareProfile, releaseProfile } from './profile'
import { SiteProfiles } from './profiles/site-profiles'
import { ApplicationRequests } from './requests'
import type { StandIns } from './stand-ins'
import { ChromiumTheme } from './theme'
import { ChromiumWindows } from './windows'
import { X11Frames } from './x11-frames'

export interface DesktopOptions {
  name: string
  version: string
  /** True for the program that a user starts, false for the development start. */
  isPackaged: boolean
  /** The entry script of this version of the application. */
  script?: string
  /**
   * The launcher script that the user starts, if the application is installed. It may belong to an older
   * version, which then starts this one.
   */
  launcher?: string
  updates: UpdateSource
  /** The folder of the build, with `bridge`, `renderer` and `resources` in it. */
  buildFolder: string
  /** The X display, such as ":0"; `null` runs without a display. */
  display?: string | null
  /** A port on which external developer tools can inspect the pages. */
  debuggingPort?: number
  standIns?: StandIns
  exit?: (code: number) => void
}

interface ChromiumDesktop extends Desktop {
  /**
   * Starts the browser, which takes longer than everything else during a start. Prepare the rest between this
   * call and `app.whenReady`, which also reports a failed launch.
   */
  launchBrowser(): Promise<void>
}

/**
 * Creates a desktop shell whose windows all belong to one Chromium. Starts nothing before `launchBrowser` or
 * `app.whenReady` is called.
 */
export function createDesktop(
  options: DesktopOptions,
  createSystemServices: CreateSystemServices,
): ChromiumDesktop {
  const {
    name,
    buildFolder,
    isPackaged,
    display = process.env.DISPLAY || null,
    exit = process.exit,
  } = options
  const messages = new MessageRouter()
  const schemes = new ApplicationRequests(path.join(buildFolder, 'renderer'), options.standIns)
  const theme = new ChromiumTheme()
  const system = createSystemServices({
    name,
    resources: path.join(buildFolder, 'resources'),
    display,
    focusedWindow: () => windows.focused(),
    popUps: {
      popUp: (...menu) => popUpMenu.show(...menu),
      preparePopUp: window => popUpMenu.prepare(window),
    },
  })
  const readBridge = async (bridge: string) =>
    bridge === MENU_BRIDGE ? menuScript : readFile(path.join(buildFolder, 'bridge', `${bridge}.js`), 'utf8')
  const windows = new ChromiumWindows(
    {
      messages,
      requests: schemes,
      environment: bridgeEnvironment(isPackaged),
      readBridge,
      colorScheme: () => (theme.isDark() ? 'dark' : 'light'),
      language: () => app.locale(),
    },
    system,
  )
  const popUpMenu = new PopUpMenu({ windows, messages, screen: system.screen })
  theme.onChanged(() => {
    for (const page of windows.pages()) page.applyColorScheme()
  })

  const profiles = new SiteProfiles({
    readBridge,
    browser: () => browser!.connection.browser,
    withPageOf: (profile, work) => windows.withPageOf(profile, work),
  })

  let launched: Promise<Browser> | null = null
  let browser: Browser | null = null
  let frames: X11Frames | null = null
  let isStopping = false
  let profileFolder = ''
  const cleanUpAtOnce = () => {
    browser?.kill()
    if (profileFolder) releaseProfile(profileFolder)
  }

  async function launchBrowser(): Promise<Browser> {
    profileFolder = path.join(system.app.folder('user-data'), 'browser')
    const atDisplay = system.start().catch(error => {
      throw startFailure('DISPLAY_MISSING', String(error))
    })
    await Promise.all([atDisplay, prepareProfile(profileFolder)])
    const scale = system.screen.displays()[0]?.scaleFactor ?? 1
    frames = display ? await X11Frames.open(display, scale) : null
    browser = Browser.launch({
      name,
      profileFolder,
      display,
      scale,
      debuggingPort: options.debuggingPort,
    })
    frames?.watch(browser.pid)
    return browser
  }

  async function startBrowser(): Promise<void> {
    launched ??= launchBrowser()
    const browser = await launched
    void browser.exited.then(() => frames?.stopWatching())
    await browser.whenStarted()
    const firstPage = await browser.firstPage(windows.start(browser, frames))
    void browser.exited.then(({ signal, code }) => {
      if (isStopping) return
      // If the X display is gone, report that as the reason for the browser's exit. The browser never notices
      // it earlier than this process: `isDisplayGone` is already right.
      const isDisplayGone = frames?.isDisplayGone ?? false
      const lost = isDisplayGone ? 'display' : 'browser that shows its windows'
      app.loseWindows({ reason: `the ${lost} is gone (${signal ?? `exit code ${code}`})`, isDisplayGone })
    })
    // The application's pages may copy and paste without a question to the user.
    browser.connection.browser.post('Browser.grantPermissions', {
      origin: PAGE_HOST,
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
    })
    const themed = theme.start(firstPage)
    windows.openAhead()
    await themed
  }

  const app = new ChromiumApplication(
    {
      ...options,
      async start() {
        process.once('exit', cleanUpAtOnce)
        for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quitOnSignal)
        await startBrowser()
      },
      async stop() {
        isStopping = true
        if (browser?.pid) await system.clipboard.takeOver(browser.pid).catch(() => {})
        await Promise.allSettled([browser?.close(), system.close()])
        frames?.close()
        cleanUpAtOnce()
        process.off('exit', cleanUpAtOnce)
        for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.off(signal, quitOnSignal)
      },
      exit,
    },
    system.app,
    windows,
  )

  const quitOnSignal = (signal: NodeJS.Signals) => app.quitOnSignal(signal)

  const updates = createUpdates(app, options.updates)
  return {
    ...system,
    app,
    windows,
    profiles,
    messages,
    schemes,
    theme,
    updates,
    async launchBrowser() {
      launched ??= launchBrowser()
      await launched.catch(() => {})
    },
  }
}

function bridgeEnvironment(isPackaged: boolean): Record<string, string> {
  const { NUV_PROD_PRELOAD } = process.env
  const mode = isPackaged ? 'production' : 'development'
  return NUV_PROD_PRELOAD === undefined ? { mode } : { mode, NUV_PROD_PRELOAD }
}
