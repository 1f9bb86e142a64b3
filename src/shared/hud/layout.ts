// Sizes of the HUD, and which texts need its wide form. The HUD's window and its page must agree on them.

const WIDTH = 204

/** Height of the HUD's pill, which is round at its ends. */
export const HUD_PILL_HEIGHT = 44
/**
 * Place and size of the tray, which slides out from under the pill while the user speaks. Only its lower
 * corners are round.
 */
export const HUD_TRAY = { x: 11, y: HUD_PILL_HEIGHT - 2, width: WIDTH - 22, height: 28, cornerRadius: 14 }

const HEIGHT = HUD_TRAY.y + HUD_TRAY.height

export const HUD_SIZE = { width: WIDTH, height: HEIGHT }
export const HUD_WIDE_SIZE = { width: 500, height: HEIGHT }

/**
 * Most characters from this code on, such as Chinese, Japanese and Korean ones, are as wide as they are high.
 */
const FIRST_WIDE_CHARACTER = 0x2e80

/** Estimates the width of a text, in Chinese characters. */
export function hudTextWeight(text: string): number {
  let weight = 0
  for (const character of text) weight += character.charCodeAt(0) >= FIRST_WIDE_CHARACTER ? 1 : 0.56
  return weight
}

/** Whether a text needs the wide HUD. A compact pill has less room, as there are buttons beside its text. */
export function hudTextNeedsWide(text: string, isCompact: boolean): boolean {
  return hudTextWeight(text) > (isCompact ? 9 : 14.5)
}
