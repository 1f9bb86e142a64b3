import { expect, test } from 'vitest'
import { insertTargetStateSchema } from '../dictation/records'
import { noteAttachmentSchema } from '../notes/records'
import { buildCapsuleDragPayload, classifyDropTarget, isPasteSequencePayload } from './drag-payload'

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

test('a note travels as its reader sees it, and as HTML', () =>
  expect(dragged('<p>A &amp; B&#x27;s</p><p>two</p>')).toMatchObject({
    intent: 'content',
    plainText: "A & B's\ntwo",
    html: '<p>A &amp; B&#x27;s</p><p>two</p>',
    previewText: "A & B's two",
  }))

test('a note that was only spoken travels as its words', () =>
  expect(dragged('')).toMatchObject({ plainText: 'as "spoken" &amp; <heard>', html: '' }))

test('text and files are pasted one after the other; a file that has no place can’t be', () => {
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

test.each([
  ['Slack', true, 'composer'],
  ['org.mozilla.Thunderbird mail', false, 'composer'],
  ['com.apple.Finder', true, 'dropzone'],
  ['Gedit', true, 'editor'],
  ['Gedit', false, 'unknown'],
])('%s, taking text: %s, is %s', (bundleId, isEditable, kind) =>
  expect(classifyDropTarget(insertTargetStateSchema.parse({ bundleId, isEditable }))).toBe(kind),
)
