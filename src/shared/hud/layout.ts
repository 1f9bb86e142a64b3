// What the HUD's window and its page must agree on: how large it is, and which texts need the large form.

const WIDTH = 204

/** The pill is round at its ends and as wide as the window. */
export const HUD_PILL_HEIGHT = 44
/** It slides out from under the pill while the user speaks. Its lower corners are round. */
export const HUD_TRAY = { x: 11, y: HUD_PILL_HEIGHT - 2, width: WIDTH - 22, height: 28, cornerRadius: 14 }

const HEIGHT = HUD_TRAY.y + HUD_TRAY.height

export const HUD_SIZE = { width: WIDTH, height: HEIGHT }
export const HUD_WIDE_SIZE = { width: 500, height: HEIGHT }

/** From here on come Chinese, Japanese and Korean characters, as wide as they are high. */
const FIRST_WIDE_CHARACTER = 0x2e80

/** About how wide a text is, in Chinese characters. */
export function hudTextWeight(text: string): number {
  let weight = 0
  for (const character of text) weight += character.charCodeAt(0) >= FIRST_WIDE_CHARACTER ? 1 : 0.56
  return weight
}

/** A compact pill has buttons beside its text. */
export function hudTextNeedsWide(text: string, isCompact: boolean): boolean {
  return hudTextWeight(text) > (isCompact ? 9 : 14.5)
}
