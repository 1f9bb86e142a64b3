import type {
  AppWindow,
  CancellableEvent,
  ClipboardContents,
  KeyInput,
  MenuTarget,
  View,
} from '#desktop/contract'
import type { DealerSelectionPayload } from '#shared/dealer/protocol'
import { type DealerQueryOverrides, type DealerState, dealerStateSchema } from '#shared/dealer/records'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { ResolvedTheme } from '../../main/base/windows/appearance'
import { PaneDragState } from '../drag/drag-state'
import { OverlayContent } from '../overlay/content'
import type { DealerPaneGroup } from '../panes/pane-group'
import { paneLayoutFromFrame, type WorkspaceLayout } from './layout'
import { relativeRect, toScreenRect } from './rects'

type Timer = ReturnType<typeof setTimeout>

const REPORT_SPACING_MS = 33

export interface DealerWindowManagerOptions {
  shellEntryUrl: string
  overlayEntryUrl: string
  iconPath: string
  /** Theme until the first snapshot arrives. */
  firstTheme: ResolvedTheme
  /** Called when the state of the workspace has changed. The listener reads it by `getState`. */
  onDidChange(): void
  onSendSelectionToNotes(selection: DealerSelectionPayload): void
  /** Called for a key pressed in a site, or in the workspace's own page when `sourceId` is `null`. */
  onKey(sourceId: DealerSourceId | null, event: CancellableEvent, input: KeyInput): void
  onMenuWanted(group: DealerPaneGroup, target: MenuTarget): void
}

/** A site that was closed and can be opened again where it was. */
export interface RecentlyClosedPane {
  sourceId: DealerSourceId
  title: string
  query: string
  url: string
  index: number
}

/** Text that lies on the clipboard until a site has pasted it. */
export interface PastedText {
  text: string
  /** What the user had on the clipboard, to be restored. */
  before: ClipboardContents
}

/**
 * State of the workspace: one window with live sites in it. The functions that change it are in the files
 * beside this one and in the folders `panes`, `drag` and `overlay`. Each takes the manager as its first
 * argument.
 */
export class DealerWindowManager {
  readonly options: DealerWindowManagerOptions

  shellWindow: AppWindow | null = null
  /** True once the workspace's page has loaded and can receive snapshots. */
  shellLoaded = false
  latestSnapshot: AppSnapshot | null = null
  /** Resolve the promises of requests that wait for the first snapshot. */
  snapshotResolvers: ((snapshot: AppSnapshot) => void)[] = []

  query = ''
  queryOverrides: DealerQueryOverrides = {}
  layout: WorkspaceLayout | null = null
  /** Open panes from left to right. */
  groups: DealerPaneGroup[] = []
  /** Closed panes that can be reopened, oldest first. */
  recentlyClosedPanes: RecentlyClosedPane[] = []

  expandedSourceId: DealerSourceId | null = null
  activeSourceId: DealerSourceId | null = null
  draggingSourceId: DealerSourceId | null = null
  /** The dragged pane, until all panes have slid into their places after the drag. */
  liftedSourceId: DealerSourceId | null = null
  settleHandoffToken = 0
  animationTimer: ReturnType<typeof setInterval> | null = null
  displayReconcileTimer: Timer | null = null
  readonly drag = new PaneDragState()
  pasted: PastedText | null = null

  /** View above all sites for tooltips and notices, which the workspace's page can't show there. */
  overlayView: View | null = null
  /** True once the overlay's page can receive messages. */
  overlayLoaded = false
  overlay = new OverlayContent()
  lastAppliedOverlayBounds: Rectangle | null = null
  /** State that the overlay's page has received, as JSON. */
  lastBroadcastedOverlayPayloadJson = ''

  /** Number of changes to the position and order of views, for the measurements of drags. */
  readonly nativeOpCounters = { pageBoundsWrites: 0, nativeRestacks: 0, overlayBoundsWrites: 0 }

  #reportTimer: Timer | null = null
  #reportedAt = 0

  constructor(options: DealerWindowManagerOptions) {
    this.options = options
  }

  /** Resets the state when the workspace is closed. The last snapshot stays for the next workspace. */
  forgetWorkspace(): void {
    this.shellWindow = null
    this.shellLoaded = false
    this.query = ''
    this.queryOverrides = {}
    this.layout = null
    this.groups = []
    this.recentlyClosedPanes = []
    this.expandedSourceId = null
    this.activeSourceId = null
    this.draggingSourceId = null
    this.liftedSourceId = null
    this.overlayView = null
    this.overlayLoaded = false
    this.overlay = new OverlayContent()
    this.lastAppliedOverlayBounds = null
    this.lastBroadcastedOverlayPayloadJson = ''
  }

  findBySourceId(sourceId: DealerSourceId | null): DealerPaneGroup | null {
    return this.groups.find(group => group.sourceId === sourceId) ?? null
  }

  resolveQueryForSource(sourceId: DealerSourceId): string {
    return this.queryOverrides[sourceId]?.trim() || this.query
  }

  /** Whether the workspace's window is open and has sites. */
  get isOpen(): boolean {
    return !!this.shellWindow && !this.shellWindow.isDestroyed() && this.groups.length > 0
  }

  /** Updates the layout of a pane. Must be called after every change of its frame. */
  syncGroupLayout(group: DealerPaneGroup): void {
    const { sourceId, currentFrameBounds: frame, visible } = group
    const hasPlace = this.layout && frame && visible
    group.layout = hasPlace ? paneLayoutFromFrame(sourceId, this.groups.indexOf(group), frame) : null
  }

  getState(): DealerState {
    const { layout, groups } = this
    if (!this.shellWindow || !layout || !groups.length) return dealerStateSchema.parse({})
    const within = (rect: Rectangle) => relativeRect(rect, layout.bounds)
    return dealerStateSchema.parse({
      active: true,
      query: this.query,
      windowCount: groups.length,
      expandedSourceId: this.expandedSourceId,
      activeSourceId: this.activeSourceId,
      draggingSourceId: this.draggingSourceId,
      liftedSourceId: this.liftedSourceId,
      settleHandoffToken: this.settleHandoffToken,
      bounds: within(layout.bounds),
      headerBounds: within(layout.headerBounds),
      contentBounds: within(layout.contentBounds),
      panes: groups.flatMap(group => {
        if (!group.layout) return []
        const { frameBounds, headerBounds, contentBounds } = group.layout
        return {
          ...group,
          frameBounds: within(frameBounds),
          headerBounds: within(headerBounds),
          contentBounds: within(contentBounds),
          screenBounds: this.#screenBoundsOf(group),
        }
      }),
    })
  }

  /** Returns where the site's view really is within the window. `null` when its page is destroyed. */
  readPageBoundsLive({ pageView }: DealerPaneGroup): Rectangle | null {
    return pageView.page.isDestroyed() ? null : pageView.bounds()
  }

  emitDidChange(): void {
    if (this.#reportTimer) clearTimeout(this.#reportTimer)
    this.#reportTimer = null
    this.#reportedAt = Date.now()
    this.options.onDidChange()
  }

  /** Reports changes of the workspace that follow the pointer, at most every REPORT_SPACING_MS. */
  scheduleEmitDidChange(): void {
    const sinceLast = Date.now() - this.#reportedAt
    this.#reportTimer ??= setTimeout(() => this.emitDidChange(), Math.max(0, REPORT_SPACING_MS - sinceLast))
  }

  #screenBoundsOf(group: DealerPaneGroup): Rectangle | null {
    const window = this.shellWindow
    const page = this.readPageBoundsLive(group)
    if (!window || window.isDestroyed() || !page || !group.visible) return null
    return toScreenRect(page, window.bounds())
  }
}
