/*
 * Checks the defaults that the payload schema fills in for a sparse drag.
 */
import { expect, test } from 'vitest'
import { nativeDragPayloadSchema } from './records'

test('a drag without an intent carries the text of the note', () =>
  expect(nativeDragPayloadSchema.parse({ noteId: 'n' })).toMatchObject({ intent: 'content', files: [] }))
