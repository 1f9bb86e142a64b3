import { pinyin } from 'pinyin-pro'

const soundsOf = (text: string) => pinyin(text, { toneType: 'none', type: 'array' })

/** Corrects Chinese names that the speech recogniser has written with other characters of the same sound. */
export function spellChineseBySound(text: string, names: string[]): string {
  const known = names.map(name => ({ name, wanted: soundsOf(name) }))
  return text.replace(/\p{sc=Han}{3,}/gu, heard => {
    const sounds = soundsOf(heard)
    let result = heard
    for (const { name, wanted } of known) {
      for (let start = 0; start + wanted.length <= sounds.length; start++) {
        if (!wanted.every((sound, index) => sounds[start + index] === sound)) continue
        result = result.slice(0, start) + name + result.slice(start + name.length)
      }
    }
    return result
  })
}
