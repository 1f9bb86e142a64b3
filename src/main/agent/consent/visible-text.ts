/** Invisible characters that join or colour emoji. After an emoji they are harmless and stay as they are. */
const PART_OF_EMOJI = String.raw`(?<=[\p{Emoji}\p{Emoji_Modifier}\uFE0F])[\u200D\uFE0F]`
const HIDDEN = String.raw`[\p{Default_Ignorable_Code_Point}\p{Cc}\p{Cf}\p{Cs}\p{Co}\u2028\u2029\u2800]`
const LINE_ENDS_AND_TABS = String.raw`\r?\n|\t`
const hidden = new RegExp(`${LINE_ENDS_AND_TABS}|${PART_OF_EMOJI}|(${HIDDEN})`, 'gu')

/** Runs of line ends or blanks that are long enough to push the text behind them out of view. */
const padding = /(?:\r?\n[^\S\n]*){5,}\r?\n|[^\S\n]{40,}/g

/**
 * Prepares a text that the user has to judge, such as a command. Invisible characters and characters that
 * reverse the text direction become visible codes, and long gaps are shortened.
 */
export function withNothingHidden(text: string): string {
  return text
    .replace(hidden, (found, character?: string) => (character ? `⟨U+${codeOf(character)}⟩` : found))
    .replace(padding, found =>
      found.includes('\n') ? `\n⟨↵ × ${found.split('\n').length - 1}⟩\n` : `⟨␣ × ${found.length}⟩`,
    )
}

const codeOf = (character: string) => character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')
