/** What each key writes by itself, by its place on the keyboard. */
export type PrintedKeys = Pick<ReadonlyMap<string, string>, 'get'>

declare global {
  interface Navigator {
    /** Chromium's alone. */
    readonly keyboard?: { getLayoutMap(): Promise<PrintedKeys> }
  }
}

/** By the layout that the user has at the moment. */
export async function readPrintedKeys(): Promise<PrintedKeys> {
  const printedKeys = await navigator.keyboard?.getLayoutMap().catch(() => null)
  return printedKeys ?? new Map()
}
