import { expect, test } from 'vitest'
import { decodeCopiedText, TEXT_FORMATS, toClipboardContents } from './clipboard-formats'

test.each([
  ['ls\x1b[201~\x9b201~\n\x03rm -r ~\x7f\0', 'ls[201~201~\nrm -r ~'],
  ['\tOne\r\nTwo 👩‍👧 \u200fשלום\u200e', '\tOne\r\nTwo 👩‍👧 \u200fשלום\u200e'],
])('the copied text %j reaches other programs as %j', (text, plain) => {
  const contents = toClipboardContents({ text })
  for (const format of TEXT_FORMATS.filter(name => name !== 'STRING')) {
    expect(decodeCopiedText(format, contents.get(format)!)).toBe(plain)
  }
})

test('the format STRING, which only has Latin letters, gets a question mark for any other', () => {
  const contents = toClipboardContents({ text: 'Zdeněk Müller' })
  expect(decodeCopiedText('STRING', contents.get('STRING')!)).toBe('Zden?k Müller')
})
