import { expect, test } from 'vitest'
import { isoAfterDays } from './records'

test('a time can be shifted by negative and fractional days', () =>
  expect(isoAfterDays(Date.UTC(2026, 0, 3), -1.5)).toBe('2026-01-01T12:00:00.000Z'))
