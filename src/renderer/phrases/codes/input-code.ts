// Derives the default input code of a phrase from its text. This runs in a worker, since the pinyin
// dictionary takes a moment to load.
import { pinyin } from 'pinyin-pro'

const INPUT_CODE_LENGTH = 3
const INPUT_CODE_SCAN_CHARS = 32

/** Pinyin of words whose characters have several readings, used in place of the pinyin package's own. */
const POLYPHONIC_WORD_PINYIN = new Map(
  Object.entries({
    银行: ['yin', 'hang'],
    行业: ['hang', 'ye'],
    行情: ['hang', 'qing'],
    同行: ['tong', 'hang'],
    重复: ['chong', 'fu'],
    重新: ['chong', 'xin'],
    重发: ['chong', 'fa'],
    重启: ['chong', 'qi'],
    重要: ['zhong', 'yao'],
    重点: ['zhong', 'dian'],
    成都: ['cheng', 'du'],
    首都: ['shou', 'du'],
    快乐: ['kuai', 'le'],
    乐意: ['le', 'yi'],
    音乐: ['yin', 'yue'],
    出差: ['chu', 'chai'],
    差旅: ['chai', 'lv'],
    会计: ['kuai', 'ji'],
    长按: ['chang', 'an'],
    长期: ['chang', 'qi'],
    成长: ['cheng', 'zhang'],
    方便: ['fang', 'bian'],
    便宜: ['pian', 'yi'],
    调休: ['tiao', 'xiu'],
    调整: ['tiao', 'zheng'],
    处理: ['chu', 'li'],
    还款: ['huan', 'kuan'],
    归还: ['gui', 'huan'],
    朝阳: ['chao', 'yang'],
    宿舍: ['su', 'she'],
    学校: ['xue', 'xiao'],
    校对: ['jiao', 'dui'],
    尽量: ['jin', 'liang'],
    尽管: ['jin', 'guan'],
  }),
)

/**
 * Returns the first letters of the first three syllables: 重要通知 gives "zyt". In other scripts each letter or
 * digit counts as a syllable. `null` when the beginning of the text has fewer than three.
 */
export function deriveDefaultInputCode(text: string): string | null {
  const scanned = [...text.trim()].slice(0, INPUT_CODE_SCAN_CHARS).join('')
  const code: string[] = []
  for (const [part] of scanned.matchAll(/\p{Script=Han}+|[\p{L}\p{N}]/gu)) {
    const isHan = /^\p{Script=Han}/u.test(part)
    const spelled = isHan ? pinyinWithOverrides(part) : [foldLetter(part)]
    code.push(...spelled.map(([first]) => first!))
    if (code.length >= INPUT_CODE_LENGTH) return code.slice(0, INPUT_CODE_LENGTH).join('')
  }
  return null
}

/**
 * Converts Chinese characters to pinyin. Text between two known words is converted in one piece, because a
 * character can have another reading beside other characters.
 */
function pinyinWithOverrides(run: string): string[] {
  const characters = [...run]
  const syllables: string[] = []
  let unread = ''
  for (let at = 0; at < characters.length; at++) {
    const word = POLYPHONIC_WORD_PINYIN.get(characters[at]! + (characters[at + 1] ?? ''))
    if (!word) {
      unread += characters[at]
      continue
    }
    syllables.push(...toPinyinSyllables(unread), ...word)
    unread = ''
    at++
  }
  return [...syllables, ...toPinyinSyllables(unread)]
}

function toPinyinSyllables(text: string): string[] {
  if (!text) return []
  return pinyin(text, { toneType: 'none', type: 'array', v: true })
    .map(syllable => syllable.toLowerCase().replace(/[^a-z]/g, ''))
    .filter(Boolean)
}

/** Converts a letter to lower case, and removes accents from Latin ones: É becomes e. */
function foldLetter(letter: string): string {
  const lower = letter.toLowerCase()
  return lower.normalize('NFD').replace(/[^a-z0-9]/g, '') || lower
}
