import { readBackendError } from '#shared/errors/envelope'
import { type AuthorizedClient, NotSignedInError } from '../../backend/authorized-client'
import { e2eMintAsrSession } from '../../runtime/automation-speech-session'
import { AsrSessionError } from './errors'
import { type RealtimeAsrSession, realtimeAsrSessionSchema } from './realtime-session'

/**
 * Requests a speech session. Throws `AsrSessionError` when the back end refuses it or no user is signed in.
 */
export async function createAsrSession(
  client: Pick<AuthorizedClient, 'request'>,
): Promise<RealtimeAsrSession> {
  const scripted = await e2eMintAsrSession()
  if (scripted?.failure) throw new AsrSessionError(scripted.failure)
  if (scripted) return realtimeAsrSessionSchema.parse(scripted.response)

  const response = await client.request('/v1/realtime/session', { method: 'POST' }).catch(error => {
    if (!(error instanceof NotSignedInError)) throw error
    throw new AsrSessionError({ code: 'unauthorized', message: error.message, httpStatus: 401 })
  })
  if (!response.ok) throw new AsrSessionError(await readBackendError(response))
  return realtimeAsrSessionSchema.parse(await response.json())
}
