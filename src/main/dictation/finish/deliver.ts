// There is a text: whoever it is for gets it, and the session ends. What is left to do then keeps nobody from the next
// dictation.
import type { TranscriptionResult } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../../base/host'
import { mainState } from '../../base/state'
import type { DictationServices } from '../collaborators'
import { insertIntoApplication } from './application-delivery'
import type { Delivery } from './delivery'
import { endSession } from './endings'
import { giveToFeature, ownWords } from './feature-delivery'
import { saveAsNote } from './note-delivery'
import { handBack, leaveToNoteEditor } from './page-delivery'
import { polishedText } from './polished-text'
import type { StoppedDictation } from './stopped-dictation'
import { writtenText } from './written-text'

/** Null when there was no text after all, when another feature has it, or when the dictation was overtaken. */
export async function deliver(
  services: DictationServices,
  dictation: StoppedDictation,
  spoken: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { destination, session, isCurrent, releaseMute } = dictation
  const text = await makeText(services, dictation, spoken)
  if (!text) return null
  const delivery = await bringToItsPlace(services, dictation, text)
  releaseMute()
  if (!delivery || !isCurrent()) return null

  const { failure, lastResult = null, target, afterwards } = delivery
  mainState.lastResult = lastResult
  if (target) mainState.activeTarget = target
  endSession(services, dictation, failure ?? { phase: 'done' })
  broadcastSessionSnapshot()
  afterwards().catch(error => console.error(`[nuv] ${session.action} stop error`, error))
  return destination ? null : text
}

/** Null when the dictation has failed and ended. */
function makeText(
  services: DictationServices,
  dictation: StoppedDictation,
  spoken: TranscriptionResult,
): TranscriptionResult | null | Promise<TranscriptionResult | null> {
  if (dictation.destination) return ownWords(dictation, spoken)
  return dictation.isWriting ? writtenText(services, dictation, spoken) : polishedText(dictation, spoken)
}

function bringToItsPlace(
  services: DictationServices,
  dictation: StoppedDictation,
  text: TranscriptionResult,
): Delivery | Promise<Delivery | null> {
  const { destination, isNoteEdit, isWriting, session } = dictation
  if (destination) return giveToFeature(services, dictation, text, destination)
  if (isNoteEdit) return leaveToNoteEditor(services, dictation, text)
  if (!isWriting && session.action === 'composer') return handBack(services, dictation, text)
  if (!isWriting && session.action === 'note') return saveAsNote(services, dictation, text)
  return insertIntoApplication(services, dictation, text)
}
