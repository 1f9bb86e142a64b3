// What a feature adds to the main process. It fills in only the members that it needs, and the list in
// `app/features.ts` installs it. Hooks are called in the order of that list; one that fails is logged by the
// feature's name and disturbs no other.
import type { AppWindow, SchemeRequest } from '#desktop/contract'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { UserSettings } from '#shared/settings/schema'
import type { AppSnapshot, PermissionState } from '#shared/snapshot/records'
import type { Host } from './host'
import type { PageHandlers } from './requests'
import type { TextDestination } from './text-destination'

/** Members of every snapshot that their feature keeps in memory. */
export type LiveMembers = Pick<AppSnapshot, 'runtime' | 'update' | 'phoneMic' | 'speechModels'>

/** What the runtime program sees around it. */
export interface Surroundings extends Pick<AppSnapshot, 'devices' | 'target'> {
  /** What the user said, where the desktop asks them whether a program may hear keys and type. */
  answerToDesktop?: PermissionState
}

export interface SettingsChange {
  before: UserSettings
  after: UserSettings
  /** The change comes from the dictionary synchronisation itself. */
  skipDictionarySync: boolean
}

export interface ShutdownOptions {
  /** An update waits to be installed: be quick. */
  forUpdate: boolean
  /** Settles when the system has its sound back, which takes the runtime program. */
  soundRestored: Promise<void>
}

/** A feature that serves these operations, as in `Serving<'cancelSession'>`. */
export type Serving<Operation extends keyof Host> = Feature & { host: Pick<Host, Operation> }

export interface Feature extends PageHandlers {
  name: string
  /** The operations that other features reach through `base/host`. The composition hands them on. */
  host?: Partial<Host>
  live?: () => Partial<LiveMembers>
  /** Asked for each time the stores are read. */
  surroundings?: () => Promise<Surroundings>
  /** Addresses that it serves to pages, by the name before "://". */
  schemes?: Record<string, (request: SchemeRequest) => Response | Promise<Response>>
  /** It takes the text of some dictations. */
  textDestination?: TextDestination

  // The start, in this order.
  /** The database is open and no page can ask yet. Nobody waits for it. */
  start?: () => void
  /** The windows are made when all of these are through. */
  beforeWindows?: (settings: UserSettings) => void | Promise<void>
  /** All windows are loaded. */
  afterWindows?: () => void

  // While the application runs.
  /** At each start of the runtime program, also after a crash. */
  runtimeReady?: () => void | Promise<void>
  /** The runtime program ended by itself, and whatever it was doing with it. It may have done so too often. */
  runtimeLost?: (end: { willRestart: boolean }) => void | Promise<void>
  /** Waited for before the next change of the settings; not called in demo mode. */
  settingsChanged?: (change: SettingsChange) => void | Promise<void>
  languageChanged?: (language: ResolvedUiLanguage) => void | Promise<void>
  /** The demonstration has begun, ended or changed its language: other data stands under the stores. */
  demoModeChanged?: () => void | Promise<void>
  signedIn?: () => void | Promise<void>
  /** The user is about to sign out: what only this computer has of theirs can still be sent, for a moment. */
  signingOut?: () => void | Promise<void>
  /** Asked when that moment is over: something of the user's would be lost with the sign-out. */
  hasUnsentEdits?: () => boolean | Promise<boolean>
  /**
   * The user signed out, or the back end ended the signed-in state, for which a lost answer is enough. Then they may
   * come back: what only this computer has of theirs stays until somebody else signs in.
   */
  signedOut?: (end: { byUser: boolean }) => void | Promise<void>
  /** Something is here that goes with the user's account from computer to computer. */
  hasAccountData?: () => boolean | Promise<boolean>
  /**
   * A new account stands in the place of the one that had that. It gets everything that is here: what it lacks was not
   * deleted at another computer.
   */
  accountReplaced?: (email: string) => void | Promise<void>
  /** What is kept with the account may be old: after a sign-in, at the start, and when its token had expired. */
  accountRefreshed?: () => void | Promise<void>
  /** A display came, went or changed: windows with a place of their own are put there again. */
  displaysChanged?: () => void
  /** The screen was locked, or the machine goes to sleep. */
  locked?: () => void | Promise<void>
  /** The machine resumed or its screen was unlocked. */
  woke?: () => void | Promise<void>
  /** The network is back. */
  online?: () => void | Promise<void>
  /** The user let the application control the computer, which running children don't notice. */
  accessibilityGranted?: () => Promise<void>
  windowFocused?: (window: AppWindow) => void
  /** Each snapshot that goes to the pages, for those that take it in a form of their own. */
  snapshotSent?: (snapshot: AppSnapshot) => void

  // The quit, in this order.
  /** Writes what is still held back; called again after everything else has stopped. */
  flush?: () => Promise<void>
  /** Stops timers and listeners, so that nothing new begins. */
  stop?: () => void | Promise<void>
  /** Ends children in an orderly way, all features at once and under one deadline. */
  shutDown?: (options: ShutdownOptions) => Promise<void>
  /** Last resort, synchronous: no child may outlive the main process. */
  kill?: () => void
}
