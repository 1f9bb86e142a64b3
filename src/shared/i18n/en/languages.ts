/**
 * Gives the English names of the languages to choose from. Japanese and Korean are keyed by their
 * own names rather than by Chinese ones, and the brackets and the space before them belong to the
 * keys of Mandarin and Cantonese.
 */
export const languages: Record<string, string> = {
  自动检测: 'Auto detect',
  '中文 (普通话)': 'Chinese (Mandarin)',
  '粤语 (广东话)': 'Cantonese',
  日本語: 'Japanese',
  한국어: 'Korean',
}
