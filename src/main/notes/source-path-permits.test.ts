import { expect, test } from 'vitest'
import { SourcePathPermits } from './source-path-permits'

test('a permit is valid once, for ten minutes', () => {
  const clock = { minutes: 0 }
  const permits = new SourcePathPermits(() => clock.minutes * 60_000)
  expect(permits.issue(['/a/../b.png', '/c.png', '/late.png'])).toEqual(['/b.png', '/c.png', '/late.png'])
  expect([permits.claim('/b.png'), permits.claim('/b.png'), permits.claim('/d.png')]).toEqual([
    '/b.png',
    null,
    null,
  ])
  clock.minutes = 10
  expect(permits.claim('/x/../c.png')).toBe('/c.png')
  clock.minutes = 11
  expect(permits.claim('/late.png')).toBeNull()
})
