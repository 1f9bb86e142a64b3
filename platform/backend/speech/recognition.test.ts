import { existsSync, readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { speakInTones } from '../../speech/tones'
import { Recognition } from './recognition'

const SECOND = 16_000
const recordings = '/usr/share/pocketsphinx/test/data'
const silence = new Int16Array(SECOND)

function recording(name: string): Int16Array {
  const bytes = readFileSync(`${recordings}/${name}.raw`)
  return new Int16Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length))
}

function noise(seconds: number, loudness: number): Int16Array {
  let state = 1
  return Int16Array.from({ length: seconds * SECOND }, () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return (state / 0x3fffffff - 1) * loudness
  })
}

async function recognise(...sounds: Int16Array[]) {
  const heard: string[] = []
  const recognition = new Recognition({
    partial: text => heard.push(`partial ${text}`),
    final: text => heard.push(`final ${text}`),
  })
  const sound = Int16Array.from(sounds.flatMap(part => [...part]))
  recognition.hear(sound)
  await recognition.finish()
  return { text: recognition.text, heard }
}

describe('recognition', () => {
  // The recordings come with the Debian package pocketsphinx-testdata.
  test.skipIf(!existsSync(recordings))(
    'English speech is understood, with a result at every pause',
    async () => {
      const { text, heard } = await recognise(
        recording('goforward'),
        silence,
        recording('something'),
        silence,
      )
      expect(text).toBe('go forward ten meters go somewhere and do something')
      expect(heard).toContain('final go forward ten meters')
    },
  )

  test('tones give exact text while they sound, and are not mistaken for speech', async () => {
    const sentence = '这一句话会分成几段到达，因为它比一段能装下的要长得多。'
    const { text, heard } = await recognise(silence, speakInTones(sentence), silence, speakInTones('第二句'))
    expect(text).toBe(`${sentence}第二句`)
    expect(heard.filter(event => event.startsWith('final'))).toEqual([`final ${sentence}`, 'final 第二句'])
    expect(heard.length).toBeGreaterThan(4)
  })

  test.each([
    ['silence', [silence, silence]],
    ['loud noise', [noise(4, 8000)]],
    ['soft noise after silence', [silence, noise(4, 600), silence]],
  ])('%s has no text', async (_, sounds) => expect((await recognise(...sounds)).text).toBe(''))
})
