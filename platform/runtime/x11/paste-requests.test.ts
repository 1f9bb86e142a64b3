import { expect, test } from 'vitest'
import { PasteRequests } from './paste-requests'

const TEXT = 'text/plain;charset=utf-8'
const NAMES: Record<string, string> = { '?': 'TARGETS', T: 'UTF8_STRING', P: TEXT, H: 'text/html' }

// Clipboard requests in the order in which the programs send them: "?" for the list of formats, "T" and "P"
// for plain text, "H" for formatted text.
test.each([
  ['an editor', '?T', true],
  ['an editor of GNOME', '?P??', true],
  ['a terminal', 'T', true],
  ['the address bar of Chromium', '???T?', true],
  ['a page in Chromium that is still busy', '?T?', false],
  ['a page in Chromium where no field has the focus', '??T???', false],
  ['a field of a page in Chromium', '?T??????????T????', true],
  ['whoever looks for a formatted text only', '?H', false],
])('%s, with the requests "%s", has pasted: %s', (_, requests, hasPasted) => {
  const asked = new PasteRequests(['UTF8_STRING', TEXT])
  for (const request of requests) asked.add(NAMES[request]!)
  expect(asked.hasPasted).toBe(hasPasted)
})
