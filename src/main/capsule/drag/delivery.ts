import { setTimeout as delay } from 'node:timers/promises'
import type { Drop, DropPoint } from '#desktop/contract'
import { buildCapsuleDragPayload, classifyDropTarget } from '#shared/capsule/drag-payload'
import type { NoteEntry } from '#shared/notes/records'
import { mt } from '../../base/language'
import type { RuntimeClient } from '../../runtime/client'
import type { DraggedFiles } from './dragged-files'

/** The window below has to come to light before it can be clicked. */
const HIDDEN_AFTER_MS = 60
/** Word processors put their cursor in its place when they have time. */
const FOCUSED_AFTER_MS = 260
/** While they lay out a text they overlook the next key. */
const WRITTEN_AFTER_MS = 950

export interface DeliveryServices {
  files: Pick<DraggedFiles, 'handOut'>
  runtime: Pick<RuntimeClient, 'probeTargetAtPoint' | 'focusPoint' | 'paste'>
  /** Where a site of the search workspace is shown. Tells whether the site has the text; null when none is there. */
  pasteIntoSite(point: DropPoint, text: string): Promise<boolean> | null
  /** False when it isn't shown anyway. */
  hideCapsule(): boolean
  /** Hands the result on, or ends the delivery when it isn't wanted any more. */
  during<Result>(step: Promise<Result>): Promise<Result>
}

/**
 * Brings a note to the place where it was dropped, unless the application there has taken it by itself. Gives what went
 * wrong, in words for the user; null when all of it has arrived.
 */
export async function deliverNote(
  note: NoteEntry,
  { point, reception }: Drop,
  { files: draggedFiles, runtime, pasteIntoSite, hideCapsule, during }: DeliveryServices,
): Promise<string | null> {
  const payload = buildCapsuleDragPayload(note)
  const { plainText: text, html } = payload
  const received = await during(reception)
  if (received === 'taken' || !(text || payload.files.length)) return null
  const pasting = payload.files.length ? null : pasteIntoSite(point, text)
  if (pasting) {
    hideCapsule()
    return (await during(pasting)) ? null : mt('插入失败')
  }
  const target = await during(runtime.probeTargetAtPoint(point).catch(() => null))
  // They have one field to write in, and take the text there wherever in the window it was dropped.
  const isComposer = classifyDropTarget(target) === 'composer'
  if (received === 'refused' && !isComposer) return mt('未找到拖入目标')

  if (hideCapsule()) await during(delay(HIDDEN_AFTER_MS))
  const focused = received === 'refused' ? target : await during(runtime.focusPoint(point))
  if (!focused) return mt('未找到拖入目标')
  await during(delay(FOCUSED_AFTER_MS))

  const { focusToken: focusSnapshot } = focused
  const isWritten = !text || (await during(runtime.paste({ text, html: html || undefined, focusSnapshot })))
  if (!isWritten) return mt('文本补入失败')
  if (!payload.files.length) return null
  if (text) await during(delay(WRITTEN_AFTER_MS))
  const files = await during(draggedFiles.handOut(payload.files))
  const isComplete = files.length > 0 && (await during(runtime.paste({ files, focusSnapshot })))
  return isComplete ? null : mt('附件粘贴失败')
}
