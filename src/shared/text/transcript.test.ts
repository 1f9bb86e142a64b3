/*
 * Checks the removal of fillers alone, then the whole local cleanup in different punctuation
 * styles.
 */
import { expect, test } from 'vitest'
import { cleanTranscriptLocally, removeFillerWords } from './transcript'

// The blank after a filler is only looked at, not consumed, so it can begin the next match: both
// in "嗯 嗯" go. "嗯嗯" is no filler.
test.each([
  ['嗯 嗯 我们 其实 明天 就是 去', '我们 明天 去'],
  ['I like it, do you know him', 'I like it, do you know him'],
  ['嗯嗯 好\n\n的', '嗯嗯 好 的'],
  ['嗯 啊', ''],
])('without its fillers %j is %j', (text, expected) => expect(removeFillerWords(text)).toBe(expected))

// ".env" keeps the blank before it, because its dot is followed by a word character. A transcript
// that ends up empty gets no full stop.
test.each([
  ['<|zh|> 明天 去 ，好吗', 'full', '明天 去，好吗。'],
  ['go forward ten meters', 'full', 'go forward ten meters.'],
  ['안녕하세요', 'smart', '안녕하세요.'],
  ['カタカナ', 'smart', 'カタカナ。'],
  ['wait…', 'full', 'wait…'],
  ['use .env , please', 'full', 'use .env, please.'],
  ['really ?', 'full', 'really?'],
  ['one, two — three!', 'minimal', 'one two three'],
  ['<|zh|><|NEUTRAL|>', 'full', ''],
  ['嗯 啊', 'full', ''],
] as const)('%j cleaned in %s style is %j', (transcript, punctuationStyle, expected) =>
  expect(cleanTranscriptLocally(transcript, { fillerFilter: true, punctuationStyle })).toBe(expected),
)
