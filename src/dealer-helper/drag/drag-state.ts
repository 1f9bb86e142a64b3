import type { DealerDragLoadProfile } from '#shared/dealer/records'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import type { DealerPaneGroup } from '../panes/pane-group'
import { DragCoordinator } from './coordinator'
import { DragPerfCollector } from './measurements'

/** What drags of panes remember beside the pane that is dragged. */
export class PaneDragState {
  readonly coordinator = new DragCoordinator()
  readonly perfCollector = new DragPerfCollector()
  /** The panes as they stood when the drag began. */
  startOrder: DealerSourceId[] | null = null
  /** Another one whenever panes begin or end to be pictures: what was begun before then comes too late. */
  freezeGeneration = 0
  lastSnapshotToken = 0
  /** Pictures of sites that are on their way. */
  readonly captures = new Map<DealerPaneGroup, Promise<void>>()
  loadProfile: DealerDragLoadProfile = 'idle'
  helperLoad: NodeJS.Timeout | null = null

  /** The workspace is gone; the measurements of its last drag stay. */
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
