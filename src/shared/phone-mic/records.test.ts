import { expect, test } from 'vitest'
import { phoneMicStoredDeviceSchema, phoneMicStoreSchema } from './records'

const device = { deviceId: 'd', key: 'sealed', pairedAt: '2026-01-01T00:00:00.000Z' }

test('a stored device without its key is refused', () =>
  expect(
    [device, { ...device, key: '' }].map(one => phoneMicStoredDeviceSchema.safeParse(one).success),
  ).toEqual([true, false]))

test('paired devices are kept even if the port or the kind of a device is invalid', () =>
  expect(
    phoneMicStoreSchema.parse({ preferredPort: 70_000, devices: [{ ...device, kind: 'toaster' }] }),
  ).toMatchObject({
    preferredPort: 0,
    devices: [{ deviceId: 'd', kind: 'phone' }],
  }))
