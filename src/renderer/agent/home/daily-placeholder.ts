/** Translation keys of the placeholders for the text field on the agent's home page. */
const HOME_COMPOSER_PLACEHOLDERS = [
  '说事，别铺垫。',
  '想到什么直接扔过来。',
  '任务、灵感、吐槽，都收。',
  '今天先干哪件？',
] as const

/** Selects a placeholder for the text field on the agent's home page, the same one all day. */
export function pickDailyPlaceholder(date = new Date()): string {
  const day = `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}:placeholder`
  return HOME_COMPOSER_PLACEHOLDERS[hash(day) % HOME_COMPOSER_PLACEHOLDERS.length]!
}

/** Hashes a text with the FNV-1a algorithm (32 bits). */
function hash(text: string): number {
  let value = 2_166_136_261
  for (const character of text) value = Math.imul(value ^ character.charCodeAt(0), 16_777_619)
  return value >>> 0
}
