// Handles a note that the user drags out of the capsule, until the note is inserted where it was dropped.
import type { Drop, Page } from '#desktop/contract'
import { isPasteSequencePayload } from '#shared/capsule/drag-payload'
import { type CapsuleMode, nativeDragPayloadSchema } from '#shared/capsule/records'
import type { CapsuleDragRequest } from '#shared/capsule/requests'
import { getDesktop } from '../../base/desktop'
import { devLog } from '../../base/dev-log'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { NOTICE_MS, showNotice } from '../../base/notices'
import { mainState } from '../../base/state'
import { isWindowAlive } from '../../base/windows/recovery'
import { type CapsuleHost, changeCapsule, showInCapsule } from '../host'
import { type DeliveryServices, deliverNote } from './delivery'
import { DragRefusal, startNativeDrag } from './native-drag'

/** Thrown to end the delivery of a note when the user has begun another drag. */
class Overtaken extends Error {}

export interface CapsuleDragServices extends Pick<DeliveryServices, 'files' | 'runtime' | 'pasteIntoSite'> {
  host: Pick<
    CapsuleHost,
    | 'hostState'
    | 'staysOpenDuring'
    | 'hideCapsuleTemporarily'
    | 'showCapsuleVisible'
    | 'layoutCapsuleWindow'
    | 'nextCapsuleHydrateGeneration'
    | 'markCapsuleParked'
    | 'showCapsuleInactive'
    | 'closeCapsule'
  >
}

export class CapsuleDrag {
  readonly #services: CapsuleDragServices
  #flowToken = 0
  #modeBefore: CapsuleMode = 'pinned'

  constructor(services: CapsuleDragServices) {
    this.#services = services
  }

  /**
   * Starts the drag. Resolves when the user lets go, so that the page can continue. The note is delivered
   * afterwards.
   */
  async startCapsuleNativeDrag(page: Page, request: CapsuleDragRequest): Promise<void> {
    const { noteId, preparedPayload, place } = request
    try {
      const window = getDesktop().windows.fromPage(page) ?? mainState.capsuleWindow
      if (!isWindowAlive(window)) throw new Error('Capsule window unavailable')
      const payload = nativeDragPayloadSchema.safeParse(preparedPayload).data
      if (!payload) throw new DragRefusal(mt('拖拽数据尚未准备好，请重试'))
      const token = ++this.#flowToken
      this.showDragging(noteId)
      const { intent, files } = payload
      const isPasted = isPasteSequencePayload(payload)
      devLog(
        `native capsule drag start note=${noteId} intent=${intent} files=${files.length} pasteSequence=${isPasted}`,
      )
      const drop = await startNativeDrag(window, payload, place, this.#services)
      devLog(`native capsule drag result note=${noteId} dropped=${drop !== null}`)
      this.completeCapsuleDrop(noteId, drop, token).catch(error => this.handleCapsuleDragFailure(error))
    } catch (error) {
      this.handleCapsuleDragFailure(error)
    }
  }

  showDragging(noteId: string): void {
    const { mode } = mainState.capsuleSnapshot
    if (mode !== 'dragging') this.#modeBefore = mode
    showInCapsule({ mode: 'dragging', draggingNoteId: noteId, errorMessage: null })
  }

  /** Delivers the dropped note, or reports why it can't. `drop` is `null` when the user has cancelled. */
  async completeCapsuleDrop(noteId: string, drop: Drop | null, token = this.#flowToken): Promise<void> {
    this.#endDragging()
    if (!drop) return
    const note = mainState.lastBroadcastedSnapshot?.notes.find(({ sessionId }) => sessionId === noteId)
    if (!note) return showInCapsule({ errorMessage: mt('笔记不存在') })

    let failure: string | null = null
    try {
      await this.#host.staysOpenDuring(async () => {
        failure = await deliverNote(note, drop, {
          ...this.#services,
          hideCapsule: () => this.#host.hideCapsuleTemporarily(),
          unlessOvertaken: async step => {
            const result = await step
            if (token !== this.#flowToken) throw new Overtaken()
            return result
          },
        })
        return failure === null
      })
    } catch (error) {
      if (!(error instanceof Overtaken)) throw error
      if (this.#host.hostState === 'temporarily-hidden') this.#showAgain()
      return
    }
    if (failure !== null) this.#tellFailure(failure)
    else this.#leave()
  }

  handleCapsuleDragFailure(error: unknown): void {
    devLog('native capsule drag failed', error)
    this.#endDragging()
    this.#showAgain()
    showInCapsule({ errorMessage: error instanceof DragRefusal ? error.message : mt('系统拖拽不可用') })
  }

  get #host(): CapsuleDragServices['host'] {
    return this.#services.host
  }

  /** Changes the capsule's mode from `dragging` back to the former one, unless it was closed meanwhile. */
  #endDragging(): void {
    const { mode } = mainState.capsuleSnapshot
    if (mode === 'dragging')
      showInCapsule({ mode: this.#modeBefore, draggingNoteId: null, errorMessage: null })
  }

  #tellFailure(message: string): void {
    if (mainState.capsuleSnapshot.mode === 'pinned') {
      this.#showAgain()
      showInCapsule({ errorMessage: message })
      return
    }
    showDropToast(message)
    this.#leave()
  }

  #leave(): void {
    if (this.#host.hostState !== 'temporarily-hidden') {
      this.#host.closeCapsule('drag_transfer')
      return
    }
    // Skip the closing animation, since the capsule's window is hidden already.
    this.#host.nextCapsuleHydrateGeneration()
    changeCapsule({ mode: 'hidden', errorMessage: null })
    this.#host.markCapsuleParked()
    broadcastSessionSnapshot({ skipSideEffects: true })
    this.#host.showCapsuleInactive()
  }

  #showAgain(): void {
    if (mainState.capsuleSnapshot.mode === 'hidden') return
    this.#host.showCapsuleVisible()
    this.#host.layoutCapsuleWindow()
  }
}

/** Reports a failed drop when the capsule doesn't stay open to show the message. */
export function showDropToast(message: string): void {
  const kind = { kind: 'error', category: 'capsule-drop', severity: 'transient' } as const
  showNotice({ ...kind, message, presentation: 'toast' }, NOTICE_MS.droppedNowhere)
}
