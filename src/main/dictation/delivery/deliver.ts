// There is a text: whoever it is for gets it, and the session ends. What is left to do then keeps nobody from the next
// dictation.
import type { TranscriptionResult } from '#shared/dictation/records'
import { broadcastSessionSnapshot } from '../../base/host'
import { sayWhereWordsAre } from '../../base/notices'
import { mainState } from '../../base/state'
import { endSession } from '../active-session'
import type { DictationServices } from '../collaborators'
import type { StoppedDictation } from '../stopped-dictation'
import { insertIntoApplication } from './application-delivery'
import type { Delivery } from './delivery'
import { giveToFeature } from './feature-delivery'
import { saveAsNote } from './note-delivery'
import { handBack, leaveToNoteEditor } from './page-delivery'

/** Null when another feature has it, or when the dictation was overtaken. */
export async function deliver(
  services: DictationServices,
  dictation: StoppedDictation,
  text: TranscriptionResult,
): Promise<TranscriptionResult | null> {
  const { destination, session, isCurrent, releaseMute } = dictation
  const delivery = await bringToItsPlace(services, dictation, text)
  releaseMute()
  if (!delivery || !isCurrent()) return null

  const { unfinishedDeliveries } = mainState
  unfinishedDeliveries.add(delivery)
  const { failure, lastResult = null, target } = delivery
  mainState.lastResult = lastResult
  if (target) mainState.activeTarget = target
  endSession(services, dictation, failure ?? { phase: 'done' })
  broadcastSessionSnapshot()
  if (!destination && !failure && session.action !== 'note') sayWhereWordsAre('application')
  delivery
    .afterwards()
    .catch(error => console.error(`[nuv] ${session.action} stop error`, error))
    .finally(() => unfinishedDeliveries.delete(delivery))
  return destination ? null : text
}

async function bringToItsPlace(
  services: DictationServices,
  dictation: StoppedDictation,
  text: TranscriptionResult,
): Promise<Delivery | null> {
  const { destination, isNoteEdit, isWriting, session } = dictation
  if (destination) return giveToFeature(services, dictation, text, destination)
  if (isNoteEdit) return leaveToNoteEditor(services, dictation, text)
  if (!isWriting && session.action === 'composer') return handBack(services, dictation, text)
  if (!isWriting && session.action === 'note') return saveAsNote(services, dictation, text)
  return insertIntoApplication(services, dictation, text)
}
