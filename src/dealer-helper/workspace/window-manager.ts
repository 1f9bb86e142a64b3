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
  /** Until a snapshot says it. */
  firstTheme: ResolvedTheme
  /** The state is another one: whoever follows it reads it anew. */
  onDidChange(): void
  onSendSelectionToNotes(selection: DealerSelectionPayload): void
  /** Keys of a site, or of the workspace's own page where there is no site. */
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

/** It lies on the clipboard until a site has taken it. */
export interface PastedText {
  text: string
  /** What the user had there. */
  before: ClipboardContents
}

/**
 * The workspace: one window with live sites in it. What can be done with it stands in the files beside this one and in
 * the folders `panes`, `drag` and `overlay`, each a function that is given the manager.
 */
export class DealerWindowManager {
  readonly options: DealerWindowManagerOptions

  shellWindow: AppWindow | null = null
  /** The workspace's page can take snapshots. */
  shellLoaded = false
  latestSnapshot: AppSnapshot | null = null
  /** They wait for the first one. */
  snapshotResolvers: ((snapshot: AppSnapshot) => void)[] = []

  query = ''
  queryOverrides: DealerQueryOverrides = {}
  layout: WorkspaceLayout | null = null
  /** From left to right. */
  groups: DealerPaneGroup[] = []
  /** Oldest first. */
  recentlyClosedPanes: RecentlyClosedPane[] = []

  expandedSourceId: DealerSourceId | null = null
  activeSourceId: DealerSourceId | null = null
  draggingSourceId: DealerSourceId | null = null
  /** The dragged pane, until it has slid into its place. */
  liftedSourceId: DealerSourceId | null = null
  settleHandoffToken = 0
  animationTimer: ReturnType<typeof setInterval> | null = null
  displayReconcileTimer: Timer | null = null
  readonly drag = new PaneDragState()
  pasted: PastedText | null = null

  /** Above all sites; it shows what the workspace's page can't show there. */
  overlayView: View | null = null
  /** Its page draws what it is told. */
  overlayLoaded = false
  overlay = new OverlayContent()
  lastAppliedOverlayBounds: Rectangle | null = null
  /** What its page knows. */
  lastBroadcastedOverlayPayloadJson = ''

  /** Work that the windows were given, for measurements of drags. */
  readonly nativeOpCounters = { pageBoundsWrites: 0, nativeRestacks: 0, overlayBoundsWrites: 0 }

  #reportTimer: Timer | null = null
  #reportedAt = 0

  constructor(options: DealerWindowManagerOptions) {
    this.options = options
  }

  /** No site is open any more. The pages' last snapshot stays, for the workspace that comes next. */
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

  /** Sites can be shown, moved and closed. */
  get isOpen(): boolean {
    return !!this.shellWindow && !this.shellWindow.isDestroyed() && this.groups.length > 0
  }

  /** After every change of a pane's frame. */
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

  /** Where the site's page really is within the window; null when nobody knows. */
  readPageBoundsLive({ pageView }: DealerPaneGroup): Rectangle | null {
    return pageView.page.isDestroyed() ? null : pageView.bounds()
  }

  emitDidChange(): void {
    if (this.#reportTimer) clearTimeout(this.#reportTimer)
    this.#reportTimer = null
    this.#reportedAt = Date.now()
    this.options.onDidChange()
  }

  /** For what follows the pointer: no more often than the pages can follow. */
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
