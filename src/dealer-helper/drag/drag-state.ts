import type { DealerDragLoadProfile } from '#shared/dealer/records'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerPaneGroup } from '../panes/pane-group'
import { DragCoordinator } from './coordinator'
import { DragPerfCollector } from './measurements'

/** State of dragging panes. Which pane is dragged is stored in the window manager. */
export class PaneDragState {
  readonly coordinator = new DragCoordinator()
  readonly perfCollector = new DragPerfCollector()
  /** Order of the panes when the drag began, restored if the drag is cancelled. */
  startOrder: DealerSourceId[] | null = null
  /**
   * Increases whenever screenshots replace the sites, the sites return or the workspace closes. Delayed work
   * that began under an earlier number is outdated.
   */
  freezeGeneration = 0
  lastSnapshotToken = 0
  /** Screenshots of sites that are being taken. */
  readonly captures = new Map<DealerPaneGroup, Promise<void>>()
  loadProfile: DealerDragLoadProfile = 'idle'
  helperLoad: NodeJS.Timeout | null = null

  /** Resets the drag when the workspace closes. The measurements of the last drag stay in `perfCollector`. */
  abandon(): void {
    this.coordinator.reset()
    this.startOrder = null
    this.freezeGeneration += 1
    this.endLoad()
  }

  endLoad(): void {
    if (this.helperLoad) clearInterval(this.helperLoad)
    this.helperLoad = null
    this.loadProfile = 'idle'
  }
}
