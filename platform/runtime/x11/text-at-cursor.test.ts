import { expect, test } from 'vitest'
import { continueText, TextAtCursor } from './text-at-cursor'
import type { ApplicationWindow } from './windows'

const editor = { id: 1 } as ApplicationWindow

test.each([
  ['We meet at three.', 'Bring some bread.', ' Bring some bread.'],
  ['we meet', 'at three', ' at three'],
  ['Встреча в три.', 'Хлеб.', ' Хлеб.'],
  ['세 시에 만나요.', '빵.', ' 빵.'],
  ['See you 🎉', 'Ann', ' Ann'],
  ['Dear Ann,\n', 'we meet at three.', 'we meet at three.'],
  ['We meet ', 'at three.', 'at three.'],
  ['We meet', ', all of us.', ', all of us.'],
  ['She said "yes"', 'and left.', ' and left.'],
  ['She said "', 'yes', 'yes'],
  ['下午三点开会。', '带面包。', '带面包。'],
  ['他说“好”', '“Ann”来了', '“Ann”来了'],
  ['We meet at three.', '带面包。', '带面包。'],
  ['パンを買って!', 'We meet at three.', 'We meet at three.'],
])('after %j, %j is written as %j', (before, text, written) => {
  const atCursor = new TextAtCursor()
  atCursor.remember(before, editor)
  expect(continueText(atCursor.in(editor), text)).toBe(written)
})

/** In the typed texts "<" stands for the backspace key. */
test.each([
  ['', 'Shopping list', ' Please'],
  ['', 'Shopping list ', 'Please'],
  ['', 'Shopping listt<', ' Please'],
  ['', 'Shopping list b<', 'Please'],
  ['', 'Dear Ann,', ' Please'],
  ['', 'see (', 'Please'],
  ['', 'ann@', 'Please'],
  ['', 'r', 'Please'],
  ['We meet.', ' I', ' Please'],
])('after the dictated %j and typed %j comes %j; no typed letter is kept', (dictated, typed, written) => {
  const atCursor = new TextAtCursor()
  if (dictated) atCursor.remember(dictated, editor)
  for (const character of typed) {
    if (character === '<') atCursor.eraseLast()
    else atCursor.type(character, editor)
  }
  expect(continueText(atCursor.in(editor), 'Please')).toBe(written)
  expect(atCursor.in(editor).slice(dictated.length)).toMatch(/^[ a]*$/)
})
