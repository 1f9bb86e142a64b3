/** Reads a whole number from a text field. `null` if there is none, or if it is outside the limits. */
export function wholeNumberWithin(text: string, least: number, most: number): number | null {
  const number = Number.parseInt(text, 10)
  return number >= least && number <= most ? number : null
}
