/**
 * The character that each key types without modifiers, by the key's code, which stands for its position on
 * the keyboard.
 */
export type PrintedKeys = Pick<ReadonlyMap<string, string>, 'get'>

declare global {
  interface Navigator {
    /** Only Chromium has this property. */
    readonly keyboard?: { getLayoutMap(): Promise<PrintedKeys> }
  }
}

/**
 * Reads the characters of the keys in the user's current keyboard layout. Empty when the browser can't tell
 * them.
 */
export async function readPrintedKeys(): Promise<PrintedKeys> {
  const printedKeys = await navigator.keyboard?.getLayoutMap().catch(() => null)
  return printedKeys ?? new Map()
}
