import { expect, test } from 'vitest'
import { phoneMicStoredDeviceSchema, phoneMicStoreSchema } from './records'

const device = { deviceId: 'd', key: 'sealed', pairedAt: '2026-01-01T00:00:00.000Z' }

test('a stored device without its key is refused', () =>
  expect(
    [device, { ...device, key: '' }].map(one => phoneMicStoredDeviceSchema.safeParse(one).success),
  ).toEqual([true, false]))

test('a damaged port or device kind does not cost the paired devices', () =>
  expect(
    phoneMicStoreSchema.parse({ preferredPort: 70_000, devices: [{ ...device, kind: 'toaster' }] }),
  ).toMatchObject({
    preferredPort: 0,
    devices: [{ deviceId: 'd', kind: 'phone' }],
  }))
