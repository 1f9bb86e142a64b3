const SIGNS = '0123456789+-−n'
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻ⁿ'
const LOWERED = '₀₁₂₃₄₅₆₇₈₉₊₋₋ₙ'

/**
 * Replaces digits in `<sup>` and `<sub>` by Unicode characters such as "⁶". Notes have neither tag:
 * 10<sup>6</sup> would become 106.
 */
export function keepRaisedDigits(body: HTMLElement): void {
  for (const element of body.querySelectorAll('sup, sub')) {
    const signs = [...element.textContent]
    if (element.childElementCount > 0 || !signs.every(sign => SIGNS.includes(sign))) continue
    const shown = element.localName === 'sup' ? RAISED : LOWERED
    element.textContent = signs.map(sign => shown[SIGNS.indexOf(sign)]).join('')
  }
}
