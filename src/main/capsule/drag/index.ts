import type { Drop } from '#desktop/contract'
import { buildCapsuleDragPayload } from '#shared/capsule/drag-payload'
import type { DragTransport } from '#shared/capsule/records'
import type { CapsuleDropReport } from '#shared/capsule/requests'
import { getDesktop } from '../../base/desktop'
import { broadcastSnapshot } from '../../base/host'
import type { PageHandlers } from '../../base/requests'
import { mainState } from '../../base/state'
import { CapsuleDrag, type CapsuleDragServices } from './capsule-drag'
import { DraggedFiles } from './dragged-files'

interface CapsuleDragFeature extends Required<Pick<PageHandlers, 'requests' | 'blocking'>> {
  stop(): Promise<void>
}

export function capsuleDragging(services: Omit<CapsuleDragServices, 'files'>): CapsuleDragFeature {
  const files = new DraggedFiles(getDesktop().app.folder('user-data'))
  const drag = new CapsuleDrag({ ...services, files })
  const complete = async (report: CapsuleDropReport, transport: DragTransport) => {
    await drag.completeCapsuleDrop(report.noteId, reportedDrop(report, transport))
    return broadcastSnapshot()
  }
  return {
    stop: () => files.clear(),
    blocking: {
      startNativeCapsuleDragSync: (page, request) => drag.startCapsuleNativeDrag(page, request),
    },
    requests: {
      prepareCapsuleDrag(_page, noteId) {
        const { notes = [] } = mainState.lastBroadcastedSnapshot ?? {}
        const note = notes.find(({ sessionId }) => sessionId === noteId)
        if (!note) throw new Error('Note not found')
        return buildCapsuleDragPayload(note)
      },
      async startNativeCapsuleDrag(page, request) {
        await drag.startCapsuleNativeDrag(page, request)
        return broadcastSnapshot()
      },
      capsuleDragStart: (_page, noteId) => drag.showDragging(noteId),
      completeCapsuleDrag: (_page, report) => complete(report, report.transport),
      capsuleDragEnd: (_page, report) => complete(report, 'gesture-only'),
    },
  }
}

/**
 * Converts the page's report of a drag that the page itself has handled. `null` when nothing was dropped.
 * Only files were handed over with such a drag: anything else still has to be pasted.
 */
function reportedDrop({ dropped, dropPoint }: CapsuleDropReport, transport: DragTransport): Drop | null {
  if (!dropped) return null
  const reception = Promise.resolve(
    transport === 'native-file' ? ('taken' as const) : ('to-be-pasted' as const),
  )
  return { point: dropPoint ?? pointerPlace(), reception }
}

function pointerPlace(): Drop['point'] {
  const { screen } = getDesktop()
  const { x, y } = screen.cursorPoint()
  const { scaleFactor } = screen.displayNearest({ x, y })
  return { x: Math.round(x * scaleFactor), y: Math.round(y * scaleFactor) }
}
