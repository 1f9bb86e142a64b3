// Keeps the capsule's window open between its uses, so that the capsule appears without waiting for the
// desktop. A "parked" window is normally still shown, but it is invisible and takes neither clicks nor keys.
import type { AppWindow, Display } from '#desktop/contract'
import { CAPSULE_CORNER_RADIUS } from '#shared/capsule/layout'
import type { NoteEntry } from '#shared/notes/records'
import { getDesktop } from '../base/desktop'
import { broadcastSessionSnapshot } from '../base/host'
import { mainState } from '../base/state'
import type { CapsuleTransitionRecord } from '../telemetry/capsule-fields'
import { CAPSULE_DEFAULT_CONTENT_HEIGHT, CAPSULE_MAX_CONTENT_HEIGHT, capsuleWindowBounds } from './placement'
import { CapsuleTransitions } from './transition'

/** The window is hidden after this time if the page doesn't report the end of its closing animation. */
export const CAPSULE_NATIVE_HIDE_DELAY_MS = 380

/** An opening panel becomes visible after this time, even if its page hasn't drawn the notes yet. */
const PICTURE_PATIENCE_MS = 400

/** If the capsule's height changes by less than this, its window isn't laid out again. */
const HEIGHT_TOLERANCE = 2

export type CapsuleHostState = 'cold' | 'parked' | 'opening' | 'visible' | 'closing' | 'temporarily-hidden'

export class CapsuleWindowHost {
  readonly transitions: CapsuleTransitions
  #hostState: CapsuleHostState = 'cold'
  #openingId: string | null = null
  #closingId: string | null = null
  #revealTimer: NodeJS.Timeout | undefined
  #closeTimer: NodeJS.Timeout | undefined
  /** Notes that the page had drawn when the capsule was closed. */
  #drawnNotes: NoteEntry[] | null = null
  #contentHeight = CAPSULE_DEFAULT_CONTENT_HEIGHT
  /** True when the height changed during an animation, so that the window has to be adapted afterwards. */
  #hasPendingPosition = false

  constructor(trackTransition: (record: CapsuleTransitionRecord) => void) {
    this.transitions = new CapsuleTransitions({
      closed: trackTransition,
      finished: () => this.#applyPendingPosition(),
    })
  }

  get hostState(): CapsuleHostState {
    return this.#hostState
  }

  get contentHeight(): number {
    return this.#contentHeight
  }

  isCapsuleParkedHidden(): boolean {
    return this.#hostState === 'parked' && mainState.capsuleSnapshot.mode === 'hidden'
  }

  /** Resets the state when the window is new or gone. An open capsule counts as closed then. */
  markCapsuleCold(): void {
    this.#forgetTransition()
    this.#hostState = 'cold'
    this.#drawnNotes = null
    mainState.capsuleSnapshot = { ...mainState.capsuleSnapshot, mode: 'hidden', draggingNoteId: null }
  }

  layoutCapsuleWindow(): void {
    const window = this.#window
    if (!window) return
    const top = this.#isOpen(window) ? window.bounds().y : undefined
    window.setBounds(capsuleWindowBounds(this.#display(window), this.#contentHeight, top))
    if (this.#isInSight()) this.#cutOut(window)
    this.transitions.countCapsuleDisturbance('boundsAppliedDuringTransition')
  }

  updateCapsuleContentHeight(reported: number): void {
    const height = Math.min(Math.max(Math.ceil(reported), 1), CAPSULE_MAX_CONTENT_HEIGHT)
    if (!(Math.abs(height - this.#contentHeight) >= HEIGHT_TOLERANCE)) return
    this.#contentHeight = height
    if (this.transitions.current && this.#isInSight()) {
      this.transitions.countCapsuleDisturbance('heightIpcDuringTransition')
      this.#hasPendingPosition = true
    } else if (this.#window?.isVisible()) this.layoutCapsuleWindow()
  }

  /** Prepares a window whose page has just loaded: the desktop shows it, but the user can't see it. */
  parkCapsuleWindow(): void {
    this.layoutCapsuleWindow()
    this.markCapsuleParked()
    this.showCapsuleInactive()
  }

  showCapsuleWindow(transitionId: string): void {
    this.layoutCapsuleWindow()
    this.unparkCapsule(transitionId)
    const { notes } = mainState.lastBroadcastedSnapshot ?? {}
    if (notes && notes === this.#drawnNotes) this.revealCapsule()
  }

  /**
   * Gives the window the focus. With a transition, the panel becomes visible once its page has drawn the
   * notes, otherwise at once.
   */
  unparkCapsule(transitionId?: string): void {
    this.#forgetTransition()
    this.#openingId = transitionId ?? null
    this.#hostState = transitionId ? 'opening' : 'visible'
    if (transitionId) this.#revealTimer = setTimeout(() => this.revealCapsule(), PICTURE_PATIENCE_MS)
    else this.revealCapsule()
    const window = this.#window
    if (!window) return
    this.transitions.markCapsuleMilestone('hostUnparkAt')
    if (!window.isVisible()) this.transitions.markCapsuleMilestone('nativeShowAt')
    this.#enableInput(window)
  }

  /**
   * Makes the panel visible. The page calls for this once it has drawn the new notes, so that the panel
   * doesn't appear empty.
   */
  revealCapsule(transitionId?: string): void {
    if (transitionId && transitionId !== this.#openingId) return
    this.#stopAwaitingPicture()
    if (this.#window) this.#cutOut(this.#window)
  }

  /** Marks the opening as finished. A late report about an earlier opening is ignored. */
  markCapsuleOpened(transitionId?: string): void {
    if (transitionId && this.#openingId && transitionId !== this.#openingId) return
    if (this.#hostState === 'opening') this.#hostState = 'visible'
    this.#openingId = null
  }

  /** Lets the page run its closing animation. The user can already work in the application below. */
  beginCapsuleClose(transitionId: string): void {
    this.#forgetTransition()
    this.#drawnNotes = mainState.lastBroadcastedSnapshot?.notes ?? null
    this.#closingId = transitionId
    this.#hostState = 'closing'
    this.#disableInput()
    this.#closeTimer = setTimeout(() => this.parkCapsuleNow(transitionId), CAPSULE_NATIVE_HIDE_DELAY_MS)
  }

  /**
   * Parks the window after a closing animation. Returns false when it is parked already or another transition
   * has begun since.
   */
  parkCapsule(transitionId: string, { nativeHide = false } = {}): boolean {
    if (transitionId !== this.#closingId) return false
    this.markCapsuleParked()
    this.transitions.markCapsuleMilestone('hostParkAt')
    if (nativeHide && this.#window?.isVisible()) {
      this.transitions.markCapsuleMilestone('nativeHideAt')
      this.#window.hide()
    }
    this.transitions.finishCapsuleTransition(true, transitionId)
    broadcastSessionSnapshot({ skipSideEffects: true })
    return true
  }

  parkCapsuleNow(transitionId: string): boolean {
    return this.parkCapsule(transitionId, { nativeHide: true })
  }

  /**
   * Hides the window while a note is delivered to the application below. Returns false if it wasn't visible.
   */
  hideCapsuleTemporarily(): boolean {
    const window = this.#window
    if (!window?.isVisible()) return false
    this.#forgetTransition()
    this.#hostState = 'temporarily-hidden'
    window.hide()
    return true
  }

  /** Gives the keyboard focus back to the user's application. The panel stays visible. */
  releaseFocus(): void {
    this.#window?.setFocusable(false)
  }

  showCapsuleVisible(): void {
    if (this.#window) this.unparkCapsule()
  }

  markCapsuleParked(): void {
    this.#forgetTransition()
    this.#hostState = 'parked'
    this.#disableInput()
    this.#window?.setShape([])
  }

  showCapsuleInactive(): void {
    if (!this.#window?.isVisible()) this.#window?.showInactive()
  }

  get #window(): AppWindow | null {
    const { capsuleWindow } = mainState
    return capsuleWindow?.isDestroyed() ? null : capsuleWindow
  }

  #stopAwaitingPicture(): void {
    clearTimeout(this.#revealTimer)
    this.#revealTimer = undefined
  }

  #forgetTransition(): void {
    this.#stopAwaitingPicture()
    clearTimeout(this.#closeTimer)
    this.#openingId = null
    this.#closingId = null
  }

  #enableInput(window: AppWindow): void {
    window.setFocusable(true)
    window.setIgnoreMouse(false)
    if (!window.isVisible()) window.showInactive()
    window.focus()
  }

  #disableInput(): void {
    this.#window?.setIgnoreMouse(true, { forwardMoves: true })
    this.#window?.setFocusable(false)
  }

  #cutOut(window: AppWindow): void {
    const radius = { top: CAPSULE_CORNER_RADIUS, bottom: CAPSULE_CORNER_RADIUS }
    window.setShape([{ x: 0, y: 0, ...window.contentSize(), radius }])
  }

  #isInSight(): boolean {
    return !this.#revealTimer && ['opening', 'visible', 'closing'].includes(this.#hostState)
  }

  #isOpen(window: AppWindow): boolean {
    return window.isVisible() && this.#isInSight() && mainState.capsuleSnapshot.mode !== 'hidden'
  }

  /** Returns the display of an open capsule. A closed one opens on the display with the pointer. */
  #display(window: AppWindow): Display {
    const { screen } = getDesktop()
    if (!this.#isOpen(window)) return screen.displayNearest(screen.cursorPoint())
    const { x, y, width, height } = window.bounds()
    return screen.displayNearest({ x: x + width / 2, y: y + height / 2 })
  }

  #applyPendingPosition(): void {
    if (!this.#hasPendingPosition) return
    this.#hasPendingPosition = false
    if (this.#window?.isVisible()) this.layoutCapsuleWindow()
  }
}
