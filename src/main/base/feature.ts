// What a feature adds to the main process. A feature fills in only the members that it needs, and the list in
// `app/features.ts` installs it. Hooks are called in the order of that list; when one fails, the error is
// logged with the feature's name, and the hooks of other features still run. An error in `accountReplaced`
// makes the sign-in fail.
import type { AppWindow, SchemeRequest } from '#desktop/contract'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { UserSettings } from '#shared/settings/schema'
import type { AppSnapshot, PermissionState } from '#shared/snapshot/records'
import type { Host } from './host'
import type { PageHandlers } from './requests'
import type { TextDestination } from './text-destination'

/** Members of every snapshot that a feature keeps in memory and not in a store. */
export type LiveMembers = Pick<AppSnapshot, 'runtime' | 'update' | 'phoneMic' | 'speechModels'>

/** What the runtime program knows about the desktop: the microphones and the focused window. */
export interface Surroundings extends Pick<AppSnapshot, 'devices' | 'target'> {
  /**
   * The user's answer on desktops that ask whether a program may watch keys and type. Undefined on all
   * others.
   */
  answerToDesktop?: PermissionState
}

export interface SettingsChange {
  before: UserSettings
  after: UserSettings
  /**
   * True when the dictionary synchronisation itself has made the change, which then needs no further
   * synchronisation.
   */
  skipDictionarySync: boolean
}

export interface ShutdownOptions {
  /** True when the application quits to install an update: the shutdown has less time then. */
  forUpdate: boolean
  /**
   * Resolves when the runtime program has unmuted the computer's sound, or has failed to. It must not exit
   * before.
   */
  soundRestored: Promise<void>
}

/** A feature that provides these operations to others, as in `Serving<'cancelSession'>`. */
export type Serving<Operation extends keyof Host> = Feature & { host: Pick<Host, Operation> }

export interface Feature extends PageHandlers {
  name: string
  /** Operations that other features call through `base/host`. */
  host?: Partial<Host>
  live?: () => Partial<LiveMembers>
  /** Returns the microphones and the focused window. Called each time a snapshot is built from the stores. */
  surroundings?: () => Promise<Surroundings>
  /**
   * URL schemes that the feature serves to pages: the name before "://", and the function that answers
   * requests.
   */
  schemes?: Record<string, (request: SchemeRequest) => Response | Promise<Response>>
  /** Set when the feature takes the text of some dictations, instead of the focused application. */
  textDestination?: TextDestination

  // Hooks that are called when the application starts, in this order.
  /**
   * Called when the database is open, before pages can send requests. The start doesn't wait for its result.
   */
  start?: () => void
  /** Called before the windows are created, which happens when the hooks of all features have finished. */
  beforeWindows?: (settings: UserSettings) => void | Promise<void>
  /** Called when the main window and the HUD are loaded. */
  afterWindows?: () => void

  // Hooks while the application runs.
  /** Called each time the runtime program has started, also after a crash. */
  runtimeReady?: () => void | Promise<void>
  /**
   * Called when the runtime program has exited unexpectedly, which also ends the dictation that it was
   * recording. `willRestart` is false when it has crashed too often.
   */
  runtimeLost?: (end: { willRestart: boolean }) => void | Promise<void>
  /**
   * Called after a change of the settings. The next change waits until it has finished. Not called in demo
   * mode.
   */
  settingsChanged?: (change: SettingsChange) => void | Promise<void>
  languageChanged?: (language: ResolvedUiLanguage) => void | Promise<void>
  /**
   * Called when the demo mode has begun, ended or changed its language: the stores then contain other data.
   */
  demoModeChanged?: () => void | Promise<void>
  signedIn?: () => void | Promise<void>
  /**
   * Called before the user is signed out, as the last chance to send edits that only this computer has. The
   * sign-out waits for it only a few seconds.
   */
  signingOut?: () => void | Promise<void>
  /**
   * Asked after `signingOut`: true when the sign-out would lose edits that haven't been sent to the account.
   */
  hasUnsentEdits?: () => boolean | Promise<boolean>
  /**
   * Called when the user has signed out (`byUser`) or the back end has ended the sign-in. The latter can
   * happen after a single lost response, and the user may sign in again: unsent edits are then kept until
   * another user signs in.
   */
  signedOut?: (end: { byUser: boolean }) => void | Promise<void>
  /** True when this computer has data that is synchronised with the user's account. */
  hasAccountData?: () => boolean | Promise<boolean>
  /**
   * Called when a new account replaces the one that the data of this computer was synchronised with. All of
   * the data must be uploaded: what the new account lacks was not deleted on another computer.
   */
  accountReplaced?: (email: string) => void | Promise<void>
  /**
   * Called when data from the account may be out of date, such as after a sign-in, at the start, and when the
   * access token had expired.
   */
  accountRefreshed?: () => void | Promise<void>
  /**
   * Called when a display was added, removed or changed. Features then move their windows to a suitable
   * place.
   */
  displaysChanged?: () => void
  /** Called when the screen is locked or the computer goes to sleep. */
  locked?: () => void | Promise<void>
  /** Called when the computer wakes up or its screen is unlocked. */
  woke?: () => void | Promise<void>
  /** Called when the network is available again. */
  online?: () => void | Promise<void>
  /**
   * Called when the user has granted the accessibility permission. Running child processes don't notice that
   * by themselves.
   */
  accessibilityGranted?: () => Promise<void>
  windowFocused?: (window: AppWindow) => void
  /**
   * Called with each snapshot that was sent to the main window and the HUD, for features that pass it on in a
   * form of their own.
   */
  snapshotSent?: (snapshot: AppSnapshot) => void

  // Hooks that are called when the application quits, in this order.
  /** Saves everything that hasn't been written yet. Called once more after all features have stopped. */
  flush?: () => Promise<void>
  /** Stops timers and listeners, so that nothing new begins. */
  stop?: () => void | Promise<void>
  /**
   * Ends child processes in an orderly way. All features do this at the same time, and share one deadline.
   */
  shutDown?: (options: ShutdownOptions) => Promise<void>
  /**
   * Kills child processes that are still running. It is synchronous, since none may outlive the main process.
   */
  kill?: () => void
}
