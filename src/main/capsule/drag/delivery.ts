import { setTimeout as delay } from 'node:timers/promises'
import type { Drop, DropPoint } from '#desktop/contract'
import { buildCapsuleDragPayload, classifyDropTarget } from '#shared/capsule/drag-payload'
import type { NoteEntry } from '#shared/notes/records'
import { mt } from '../../base/language'
import type { RuntimeClient } from '../../runtime/client'
import type { DraggedFiles } from './dragged-files'

/** Pause after the capsule is hidden: the window below has to appear before it can be clicked. */
const PAUSE_AFTER_HIDING_MS = 60
/** Pause between the click and the paste: word processors place their cursor with a delay. */
const PAUSE_AFTER_CLICK_MS = 260
/** Pause between pasting text and files: word processors miss the next key while they lay out the text. */
const PAUSE_AFTER_TEXT_MS = 950

export interface DeliveryServices {
  files: Pick<DraggedFiles, 'handOut'>
  runtime: Pick<RuntimeClient, 'probeTargetAtPoint' | 'focusPoint' | 'paste'>
  /**
   * Pastes a text into the site of the parallel search that the user sees at this point. Resolves to false
   * when the site didn't take the text, and to `null` when there is no site or another window in front of it.
   */
  pasteIntoSite(point: DropPoint, text: string): Promise<boolean | null>
  /** Hides the capsule. Returns false when it wasn't visible. */
  hideCapsule(): boolean
  /** Resolves to the result of a step, or rejects when another drag has begun, to end this delivery. */
  unlessOvertaken<Result>(step: Promise<Result>): Promise<Result>
}

/**
 * Inserts a note where it was dropped, unless the application there has taken it already. Resolves to an
 * error message for the user, or to `null` when the whole note was inserted.
 */
export async function deliverNote(
  note: NoteEntry,
  { point, reception }: Drop,
  { files: draggedFiles, runtime, pasteIntoSite, hideCapsule, unlessOvertaken }: DeliveryServices,
): Promise<string | null> {
  const payload = buildCapsuleDragPayload(note)
  const { plainText: text, html } = payload
  const received = await unlessOvertaken(reception)
  if (received === 'taken' || !(text || payload.files.length)) return null
  const isInSite = payload.files.length ? null : await unlessOvertaken(pasteIntoSite(point, text))
  if (isInSite !== null) return isInSite ? null : mt('插入失败')
  const target = await unlessOvertaken(runtime.probeTargetAtPoint(point).catch(() => null))
  // Chat applications have a single text field, which gets the text wherever in the window it was dropped.
  const isComposer = classifyDropTarget(target) === 'composer'
  if (received === 'refused' && !isComposer) return mt('未找到拖入目标')

  if (hideCapsule()) await unlessOvertaken(delay(PAUSE_AFTER_HIDING_MS))
  const focused = received === 'refused' ? target : await unlessOvertaken(runtime.focusPoint(point))
  if (!focused) return mt('未找到拖入目标')
  await unlessOvertaken(delay(PAUSE_AFTER_CLICK_MS))

  const { focusToken: focusSnapshot } = focused
  const isWritten =
    !text || (await unlessOvertaken(runtime.paste({ text, html: html || undefined, focusSnapshot })))
  if (!isWritten) return mt('文本补入失败')
  if (!payload.files.length) return null
  if (text) await unlessOvertaken(delay(PAUSE_AFTER_TEXT_MS))
  const files = await unlessOvertaken(draggedFiles.handOut(payload.files))
  const isComplete = files.length > 0 && (await unlessOvertaken(runtime.paste({ files, focusSnapshot })))
  return isComplete ? null : mt('附件粘贴失败')
}
