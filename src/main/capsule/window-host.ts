// Keeps the capsule's window alive between its uses, so that it opens without waiting for the desktop: a parked window
// is shown, but nothing of it can be seen, clicked or typed into.
import type { AppWindow, Display } from '#desktop/contract'
import { CAPSULE_CORNER_RADIUS } from '#shared/capsule/layout'
import type { NoteEntry } from '#shared/notes/records'
import { getDesktop } from '../base/desktop'
import { broadcastSessionSnapshot } from '../base/host'
import { mainState } from '../base/state'
import type { CapsuleTransitionRecord } from '../telemetry/capsule-fields'
import { CAPSULE_DEFAULT_CONTENT_HEIGHT, CAPSULE_MAX_CONTENT_HEIGHT, capsuleWindowBounds } from './placement'
import { CapsuleTransitions } from './transition'

/** By then a page that says nothing has not shown its way out. */
export const CAPSULE_NATIVE_HIDE_DELAY_MS = 380

/** A page that is slower to draw is shown as it is. */
const PICTURE_PATIENCE_MS = 400

/** Smaller changes of the height are not worth a new layout. */
const HEIGHT_TOLERANCE = 2

export type CapsuleHostState = 'cold' | 'parked' | 'opening' | 'visible' | 'closing' | 'temporarily-hidden'

export class CapsuleWindowHost {
  readonly transitions: CapsuleTransitions
  #hostState: CapsuleHostState = 'cold'
  #openingId: string | null = null
  #closingId: string | null = null
  #revealTimer: NodeJS.Timeout | undefined
  #closeTimer: NodeJS.Timeout | undefined
  /** What the page has ready since it was closed. */
  #drawnNotes: NoteEntry[] | null = null
  #contentHeight = CAPSULE_DEFAULT_CONTENT_HEIGHT
  /** A height that came while the panel was moving. */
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

  /** The window is new, or gone, and with it whatever was open. */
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

  /** Of a window whose page has loaded. */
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

  /** Without a transition it is simply there. */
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
    this.#letIn(window)
  }

  /** The panel comes into sight with what the page was told, not empty. */
  revealCapsule(transitionId?: string): void {
    if (transitionId && transitionId !== this.#openingId) return
    this.#stopAwaitingPicture()
    if (this.#window) this.#cutOut(this.#window)
  }

  /** The opening is over. A page that speaks of another one is late. */
  markCapsuleOpened(transitionId?: string): void {
    if (transitionId && this.#openingId && transitionId !== this.#openingId) return
    if (this.#hostState === 'opening') this.#hostState = 'visible'
    this.#openingId = null
  }

  /** The page shows its way out; the user is back in their application already. */
  beginCapsuleClose(transitionId: string): void {
    this.#forgetTransition()
    this.#drawnNotes = mainState.lastBroadcastedSnapshot?.notes ?? null
    this.#closingId = transitionId
    this.#hostState = 'closing'
    this.#keepOut()
    this.#closeTimer = setTimeout(() => this.parkCapsuleNow(transitionId), CAPSULE_NATIVE_HIDE_DELAY_MS)
  }

  /** False when the capsule has opened again, or closes anew, since the closing that is meant. */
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

  /** For a moment in which something is delivered to the application below. */
  hideCapsuleTemporarily(): boolean {
    const window = this.#window
    if (!window?.isVisible()) return false
    this.#forgetTransition()
    this.#hostState = 'temporarily-hidden'
    window.hide()
    return true
  }

  /** The user's application has them again; the panel stays in sight. */
  giveKeysBack(): void {
    this.#window?.setFocusable(false)
  }

  showCapsuleVisible(): void {
    if (this.#window) this.unparkCapsule()
  }

  markCapsuleParked(): void {
    this.#forgetTransition()
    this.#hostState = 'parked'
    this.#keepOut()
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

  #letIn(window: AppWindow): void {
    window.setFocusable(true)
    window.setIgnoreMouse(false)
    if (!window.isVisible()) window.showInactive()
    window.focus()
  }

  #keepOut(): void {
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

  /** An open capsule stays where it is; else it comes to the user. */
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
