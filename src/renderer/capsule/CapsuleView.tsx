import { useMemo, useRef, useState } from 'react'
import { buildCapsuleDragPayload } from '#shared/capsule/drag-payload'
import { CAPSULE_CORNER_RADIUS } from '#shared/capsule/layout'
import type { Rectangle } from '#shared/geometry'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { GlobalNotice } from '../widgets/GlobalNotice'
import { CapsuleHeader } from './CapsuleHeader'
import { CapsuleList } from './CapsuleList'
import { useCapsuleKeys } from './capsule-keys'
import { filterNotesByColor } from './capsule-state'
import { useContentHeight } from './content-height'
import { useNoteDrag } from './note-drag'
import { usePanelMotion } from './panel-motion'
import { usePanelPhase } from './panel-phase'
import './capsule.css'

/** Where the dragged note is on the page. Undefined when the note has been deleted during the drag. */
function placeOfDraggedNote(): Rectangle | undefined {
  const place = document.querySelector('.capsule-pill[data-dragged]')?.getBoundingClientRect()
  return place && { x: place.x, y: place.y, width: place.width, height: place.height }
}

/** The capsule: a panel at the screen's edge with the user's notes, to insert into another application. */
export function CapsuleView({ snapshot }: { snapshot: CapsuleWindowSnapshot }) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const { capsule, capsuleTransitionId = null, debugShowCapsuleTargetWarning } = snapshot
  const panel = useRef<HTMLElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const phase = usePanelPhase(snapshot)
  usePanelMotion(panel, phase, capsuleTransitionId)
  useContentHeight(panel, list, phase)

  // The hidden capsule already shows what the next opening starts with: all notes, without a filter.
  const filter = phase === 'hidden' ? 'all' : capsule.filter
  const notes = useMemo(() => filterNotesByColor(snapshot.notes, filter), [snapshot.notes, filter])
  const [expandedId, setExpandedId] = useState<string | null>(null)
  useCapsuleKeys(snapshot, notes, setExpandedId)
  const drag = useNoteDrag(async noteId => {
    const note = snapshot.notes.find(({ sessionId }) => sessionId === noteId)
    const preparedPayload = note ? buildCapsuleDragPayload(note) : null
    await api.startNativeCapsuleDrag({
      noteId,
      preparedPayload,
      place: placeOfDraggedNote(),
    })
  })

  return (
    <div
      className="capsule"
      data-phase={phase}
      style={{ borderRadius: CAPSULE_CORNER_RADIUS }}
      inert={phase === 'hidden'}
    >
      <main ref={panel} className="capsule-panel">
        {debugShowCapsuleTargetWarning && capsule.targetStatus !== 'editable' && (
          <GlobalNotice className="capsule-notice" message={t('当前没有可插入目标')} />
        )}
        {capsule.errorMessage && (
          <GlobalNotice className="capsule-notice capsule-notice--error" message={capsule.errorMessage} />
        )}
        <CapsuleHeader filter={filter} />
        <CapsuleList
          ref={list}
          {...{ notes, drag }}
          selectedId={capsule.selectedNoteId}
          expandedId={expandedId}
          onExpand={setExpandedId}
          isHidden={phase === 'hidden'}
        />
      </main>
    </div>
  )
}
