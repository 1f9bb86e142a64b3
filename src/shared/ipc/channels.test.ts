/*
 * Makes sure that each entry of the channel table is unique.
 */
import { expect, test } from 'vitest'
import { IPC_CHANNELS } from './channels'

test('no two requests, messages or events share a channel', () => {
  const channels = Object.values(IPC_CHANNELS)
  expect(new Set(channels).size).toBe(channels.length)
})
