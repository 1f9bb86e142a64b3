/*
 * Checks how a note becomes the content of a drag and how the application that receives it is
 * classified. `dragged` builds a payload with fixed dictated words, so the tests vary only the
 * final text and the attachments.
 */
import { expect, test } from 'vitest'
import { insertTargetStateSchema } from '../dictation/records'
import { noteAttachmentSchema } from '../notes/records'
import { buildCapsuleDragPayload, classifyDropTarget, isPasteSequencePayload } from './drag-payload'

/**
 * Its empty `filePath` keeps it out of the payload's `files`, although it still counts as an
 * attachment for the intent.
 */
const file = { id: 'a', kind: 'file', fileName: 'a.pdf', filePath: '', createdAt: '' }
const picture = { ...file, kind: 'image', fileName: 'b.png', filePath: '/notes/b.png', mimeType: 'image/png' }

function dragged(finalText: string, attachments: object[] = []) {
  return buildCapsuleDragPayload({
    sessionId: 'n',
    rawText: 'as "spoken" &amp; <heard>',
    finalText,
    attachments: attachments.map(each => noteAttachmentSchema.parse(each)),
  })
}

test('a dragged note carries its text as the user sees it, and as HTML', () =>
  expect(dragged('<p>A &amp; B&#x27;s</p><p>two</p>')).toMatchObject({
    intent: 'content',
    plainText: "A & B's\ntwo",
    html: '<p>A &amp; B&#x27;s</p><p>two</p>',
    previewText: "A & B's two",
  }))

// `&amp;` and `<heard>` must survive literally, since dictated words are no HTML. `html` depends
// on the final text alone and stays empty.
test('a note that was only dictated carries the dictated words', () =>
  expect(dragged('')).toMatchObject({ plainText: 'as "spoken" &amp; <heard>', html: '' }))

// Only the first of the four payloads has both parts: the second has blank text, the third a file
// without a path, the fourth no files.
test('a note with text and stored files is pasted in two steps', () => {
  const withPicture = dragged('<p>look</p>', [file, picture])
  expect(withPicture.files).toEqual([
    { path: '/notes/b.png', displayName: 'b.png', mimeType: 'image/png', role: 'embedded-image' },
  ])
  expect(withPicture.intent).toBe('file-bundle')
  expect(
    [withPicture, dragged('<p> </p>', [picture]), dragged('<p>look</p>', [file]), dragged('<p>look</p>')].map(
      isPasteSequencePayload,
    ),
  ).toEqual([true, false, false, false])
})

// Keywords win over the editable field: Finder stays a dropzone although its field is editable.
// Only Gedit, which matches no keyword, depends on the flag.
test.each([
  ['Slack', true, 'composer'],
  ['org.mozilla.Thunderbird mail', false, 'composer'],
  ['com.apple.Finder', true, 'dropzone'],
  ['Gedit', true, 'editor'],
  ['Gedit', false, 'unknown'],
])('the application %s with an editable field (%s) counts as %s', (bundleId, isEditable, kind) =>
  expect(classifyDropTarget(insertTargetStateSchema.parse({ bundleId, isEditable }))).toBe(kind),
)
