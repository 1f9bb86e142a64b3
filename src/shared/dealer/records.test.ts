import { expect, test } from 'vitest'
import type { z } from 'zod'
import { dealerPaneStateSchema, dealerQueryOverridesSchema, dealerStressConfigSchema } from './records'

test.each<[string, z.ZodType, unknown, unknown]>([
  ['a stress interval', dealerStressConfigSchema, { intervalMs: 60_000 }, { intervalMs: 999 }],
  ['a stress prefix', dealerStressConfigSchema, { queryPrefix: 'q' }, { queryPrefix: '  ' }],
  ['a text for a site', dealerQueryOverridesSchema, { google: 'a' }, { google: ' ' }],
])('%s is accepted when valid, and refused otherwise', (_, schema, good, bad) =>
  expect([good, bad].map(value => schema.safeParse(value).success)).toEqual([true, false]),
)

test('a pane without its frame is refused', () =>
  expect(dealerPaneStateSchema.safeParse({ sourceId: 'google', title: 'Google' }).success).toBe(false))
