/** Joins and colours emoji, and is what it seems there. */
const PART_OF_EMOJI = String.raw`(?<=[\p{Emoji}\p{Emoji_Modifier}\uFE0F])[\u200D\uFE0F]`
const HIDDEN = String.raw`[\p{Default_Ignorable_Code_Point}\p{Cc}\p{Cf}\p{Cs}\p{Co}\u2028\u2029\u2800]`
const LINE_ENDS_AND_TABS = String.raw`\r?\n|\t`
const hidden = new RegExp(`${LINE_ENDS_AND_TABS}|${PART_OF_EMOJI}|(${HIDDEN})`, 'gu')

/** More of them push what follows out of sight. */
const padding = /(?:\r?\n[^\S\n]*){5,}\r?\n|[^\S\n]{40,}/g

/** The text as it is, for somebody who is to judge it: nothing in it stays unseen, turns the others round or lies far off. */
export function withNothingHidden(text: string): string {
  return text
    .replace(hidden, (found, character?: string) => (character ? `⟨U+${codeOf(character)}⟩` : found))
    .replace(padding, found =>
      found.includes('\n') ? `\n⟨↵ × ${found.split('\n').length - 1}⟩\n` : `⟨␣ × ${found.length}⟩`,
    )
}

const codeOf = (character: string) => character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')
