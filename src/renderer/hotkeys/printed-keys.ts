/** The character that each key types without modifiers, by the key's code (its place on the keyboard). */
export type PrintedKeys = Pick<ReadonlyMap<string, string>, 'get'>

declare global {
  interface Navigator {
    /** The browser's access to the keyboard layout. Only Chromium has it. */
    readonly keyboard?: { getLayoutMap(): Promise<PrintedKeys> }
  }
}

/** Reads the characters of the keys in the current keyboard layout. Empty when the browser can't tell. */
export async function readPrintedKeys(): Promise<PrintedKeys> {
  const printedKeys = await navigator.keyboard?.getLayoutMap().catch(() => null)
  return printedKeys ?? new Map()
}
