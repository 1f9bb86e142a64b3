// The text goes into the application in front of the user, or into the place of what they had selected. If nobody
// takes it, it lies on the clipboard.
import type { InsertTargetState, TranscriptionResult } from '#shared/dictation/records'
import { getDesktop } from '../../base/desktop'
import { broadcastSessionSnapshot } from '../../base/host'
import { mt } from '../../base/language'
import { showNoticeInHud } from '../../base/notices'
import { sendEvent } from '../../base/requests'
import { mainState } from '../../base/state'
import { updateActiveSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import { endSession } from './endings'
import type { Finish } from './finish'
import { UNKNOWN_TARGET } from './history-record'
import {
  clipboardFallback,
  focusSnapshotOf,
  type InsertionOutcome,
  type InsertResult,
  insertionOutcome,
  insertTextSafely,
} from './insertion'
import { shouldRestoreForeground } from './result-rules'

const UNCHANGED_NOTICE_MS = 3_000

/**
 * endDelivered reads applied and keepText from here to choose between done, copied_only and
 * failed.
 */
export interface Delivery extends InsertionOutcome {
  /** Who got the text, or should have. */
  target: InsertTargetState
}

/** Null when the dictation was cancelled or replaced meanwhile. */
export async function deliverText(
  services: DictationServices,
  finish: Finish,
  result: TranscriptionResult,
): Promise<Delivery | null> {
  // Noted before the insertion is awaited, because the shared state may have changed when it comes
  // back.
  const target = mainState.activeTarget ?? UNKNOWN_TARGET
  updateActiveSession({ state: 'inserting' })
  broadcastSessionSnapshot()
  const text = result.finalText
  const isReplacement = finish.task.selectedText !== undefined
  const inserted = await insert(services, finish, result, target)
  const outcome = insertionOutcome(inserted, isReplacement ? 'selection-rewrite' : 'dictation')
  // A blank text is not copied. If it was meant for a selection, the user learns that the
  // selection stayed as it was; a blank plain dictation gets no notice here.
  if (outcome.keepText && text.trim()) {
    await clipboardFallback(text, copiedMessage(finish), finish)
  } else if (outcome.keepText && isReplacement && finish.isCurrent()) {
    const message = mt('选区未修改')
    showNoticeInHud(
      { kind: 'error', message, category: 'generic', severity: 'transient' },
      UNCHANGED_NOTICE_MS,
    )
  }
  // Null keeps the caller from going on to endDelivered, which would write over the state of a
  // newer dictation.
  if (!finish.isCurrent()) return null
  // The target the insertion names goes before the one noted at the start. The note editor's
  // result names none, so there the noted one stands.
  return { ...outcome, target: ('target' in inserted && inserted.target) || target }
}

/** The next dictation can begin. */
export function endDelivered(
  services: DictationServices,
  finish: Finish,
  result: TranscriptionResult,
  { applied, keepText, target }: Delivery,
): void {
  // Writes shared state without asking isCurrent(), so it may run only right after deliverText has
  // returned a delivery.
  mainState.lastResult = result
  mainState.activeTarget = target
  // Counts only when the text was not applied: with keepText true the session ends as copied_only,
  // otherwise as failed.
  const failure = { phase: 'error', code: keepText ? 'copied_only' : 'failed' } as const
  endSession(services, finish, applied ? { phase: 'done' } : failure)
  broadcastSessionSnapshot()
}

/**
 * The note editor is sent the text as an event and puts it in itself; nothing here waits for its
 * answer. Everything else goes through insertTextSafely and is logged.
 */
async function insert(
  services: DictationServices,
  { sessionId, session, task, isNoteEdit, options, log }: Finish,
  { finalText: text, focusSnapshot }: TranscriptionResult,
  target: InsertTargetState,
): Promise<InsertResult> {
  if (isNoteEdit) {
    sendEvent(mainState.mainWindow, 'noteVoiceEditDone', { sessionId, text })
    return { kind: 'note-editor' }
  }
  const replaceSelection = task.selectedText !== undefined
  // A replacement aims at the focus kept with the selection, and falls back to that of the target
  // when there is none.
  const selection = replaceSelection ? session.selectionFocusSnapshot : undefined
  const pasted = await insertTextSafely(services.runtime, {
    text,
    sessionId,
    focusSnapshot: selection ?? focusSnapshotOf(target, focusSnapshot),
    preferPaste: true,
    replaceSelection,
    restoreForegroundAfterInsert: shouldRestoreForeground(options),
  })
  // If the question itself fails, the result of the insertion stands.
  const inserted = await unlessLostInOwnPage(services, pasted).catch(() => pasted)
  log.insertionComplete(inserted)
  return inserted
}

/** Pages take a paste also when no field has the focus. Only our own can be asked whether one had. */
async function unlessLostInOwnPage(
  { runtime }: DictationServices,
  inserted: InsertResult,
): Promise<InsertResult> {
  const window = getDesktop().windows.focused()
  // The page is asked last, and only after a paste while one of our windows has the focus.
  if (inserted.kind !== 'pasted' || !window || (await window.page.takesText())) return inserted
  const inFront = await runtime.getActiveTarget()
  // A focused window of ours does not prove that the paste went there. Only if the application in
  // front has the same focus token as the paste's target does the kind change; with two different
  // tokens the paste counts as it was.
  const wasOurs = inFront !== null && inFront.focusToken === inserted.target?.focusToken
  return wasOurs ? { ...inserted, kind: 'pasted-outside-text-input' } : inserted
}

function copiedMessage({ task, isWriting }: Finish): string {
  // Has to be asked first: a selection rewrite is also isWriting and would otherwise get the
  // message for a newly written text.
  if (task.selectedText !== undefined) return mt('未替换，已复制')
  return mt(isWriting ? '已复制到剪贴板' : '未插入，已复制')
}
