/** What a field says, or null when that is no whole number within the limits. */
export function wholeNumberWithin(text: string, least: number, most: number): number | null {
  const number = Number.parseInt(text, 10)
  return number >= least && number <= most ? number : null
}
