import { expect, test } from 'vitest'
import { resolveDictationInput } from './input'

const device = (kind: 'phone' | 'watch', available = true, connected = true) => ({
  deviceId: kind,
  kind,
  connected,
  available,
})
const ready = device('phone')
const busy = device('phone', false)
const away = device('phone', false, false)
const watch = device('watch')
const busyWatch = device('watch', false)

test.each([
  // Columns: chosen microphone, phones and watches, kinds of paired devices, whether the computer has a
  // microphone of its own, expected result.
  ['auto', [ready], ['phone'], true, 'phone'],
  ['auto', [watch, ready], ['phone', 'watch'], true, 'watch'],
  ['auto', [busy, watch], ['phone', 'watch'], true, 'watch'],
  ['auto', [], [], true, 'local'],
  ['auto', [away], ['phone'], true, 'local instead'],
  ['auto', [busyWatch], ['watch'], true, 'local instead'],
  ['auto', [busyWatch], ['watch'], false, 'watch_busy'],
  ['auto', [away], ['phone'], false, 'phone_offline'],
  ['auto', [], ['watch'], false, 'watch_offline'],
  ['auto', [], ['phone', 'watch'], false, 'phone_offline'],
  ['auto', [], [], false, 'phone_unavailable'],
  ['phone', [watch], ['watch'], true, 'phone_unavailable'],
  ['phone', [busy, watch], ['phone', 'watch'], true, 'phone_busy'],
  ['watch', [ready], ['phone', 'watch'], true, 'watch_offline'],
  ['local', [ready], ['phone'], true, 'local'],
] as const)(
  'source "%s" with devices %j, paired kinds %j and own microphone %s',
  (inputSource, devices, paired, hasLocalInput, wanted) => {
    const choice = { devices: [...devices], pairedKinds: new Set(paired), hasLocalInput }
    const source = resolveDictationInput({ ...choice, settings: { enabled: true, inputSource } })
    const answer = {
      local: source.kind === 'local' && source.phoneOffline ? 'local instead' : 'local',
      phone: source.kind === 'phone' && source.deviceId,
      unavailable: source.kind === 'unavailable' && source.code,
    }
    expect(answer[source.kind]).toBe(wanted)
    expect(resolveDictationInput({ ...choice, settings: { enabled: false, inputSource } })).toEqual({
      kind: 'local',
    })
  },
)
