import { RuntimeFailure } from '../failure'

const NOT_LISTENING = { listening: false, port: null, fingerprint: null, addresses: [] }

/** The phone's side of the program, as long as it has no listener: it says so, and pairs with nobody. */
export class PhoneMicrophone {
  configure() {
    return NOT_LISTENING
  }

  status() {
    return { ...NOT_LISTENING, devices: [] }
  }

  startPairing(): never {
    throw new RuntimeFailure('phone_unavailable', 'The phone listener is not running', { status: 409 })
  }
}
