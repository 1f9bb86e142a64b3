import { expect, test } from 'vitest'
import { speakInTones } from '../../speech/tones'
import { toneRecogniser } from '../testing/tone-recogniser'
import { Recognition } from './recognition'

test.each([
  [['Go forward.', '', 'Then stop.'], 'Go forward. Then stop.'],
  [['我们开会。', '三点。'], '我们开会。三点。'],
])('the sentences %j become one text', async (sentences, text) => {
  const recognition = new Recognition(
    { partial() {}, final() {} },
    {
      listen: ({ final }) => ({
        hear() {},
        async finish() {
          for (const sentence of sentences) final(sentence)
        },
        stop() {},
      }),
    },
  )
  await recognition.finish()
  expect(recognition.text).toBe(text)
})

test('a text that a test encodes in tones is recognised exactly, with partial texts while it is heard', async () => {
  const heard: string[] = []
  const events = {
    partial: (text: string) => heard.push(`partial ${text}`),
    final: (text: string) => heard.push(`final ${text}`),
  }
  const recognition = new Recognition(events, toneRecogniser)
  const sentence = '这一句话会分成几段到达，因为它比一段能装下的要长得多。'
  const silence = new Int16Array(16_000)
  for (const sound of [silence, speakInTones(sentence), silence, speakInTones('第二句')])
    recognition.hear(sound)
  await recognition.finish()
  expect(recognition.text).toBe(`${sentence}第二句`)
  expect(heard.filter(event => event.startsWith('final'))).toEqual([`final ${sentence}`, 'final 第二句'])
  expect(heard.length).toBeGreaterThan(4)
})
