/*
 * Checks how Markdown becomes the lines of a poster: syntax goes, similar characters in ordinary
 * text stay, and lines break at the right places. The fake context makes widths predictable
 * without a canvas or fonts.
 */
import { expect, test } from 'vitest'
import { stripMarkdownForPoster, wrapPosterLines } from './poster-text'

test.each([
  ['# Title\n\n\n\n**bold**, _soft_ and ~~gone~~', 'Title\n\nbold, soft and gone'],
  ['- one\n  * two\n> 3. three', 'one\ntwo\n3. three'],
  ['这是**重点**内容', '这是重点内容'],
  ['```js\nlet a\n```\nand `b`', 'let a\n\nand b'],
  ['![chart](https://x.test/a.png)see [this](https://x.test)', 'see this'],
  ['| a | b |\n| :-- | --- |\n| 1 | 2 |', 'a | b\n\n1 | 2'],
  [
    '-5°C on 2026-12-31, 10-12 h, C#, snake_case, 3*4 > 2',
    '-5°C on 2026-12-31, 10-12 h, C#, snake_case, 3*4 > 2',
  ],
  ['***\n# \n``` ```\n**', ''],
])('the Markdown %j is drawn as the text %j', (markdown, text) =>
  expect(stripMarkdownForPoster(markdown)).toBe(text),
)

/** A fake drawing context in which every character is one pixel wide. */
const drawing = { measureText: (text: string) => ({ width: [...text].length }) as TextMetrics }

// Four characters fit. In "好，and 1月" the "d" is one too many, so the begun "an" moves to the next
// line with it.
test.each([
  ['东京下周以晴天为主', ['东京下周', '以晴天为', '主']],
  ['one\n\n two ', ['one', 'two']],
  ['a bcd ef', ['a', 'bcd', 'ef']],
  ['好，and 1月', ['好，', 'and', '1月']],
  ['abcdefghi', ['abcd', 'efgh', 'i']],
  ['👍👍👍👍👍', ['👍👍👍👍', '👍']],
])('%j is wrapped as %j', (text, lines) => expect(wrapPosterLines(drawing, text, 4)).toEqual(lines))

// The 120 characters would fill 30 lines. The result stops at 24, and the last "。" gives way to
// the ellipsis.
test('a text that is too long ends with an ellipsis', () => {
  const lines = wrapPosterLines(drawing, '一二三。'.repeat(30), 4)
  expect([lines.length, lines.at(-1)]).toEqual([24, '一二三…'])
})
