const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'
const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth'
const VALUES = new Map<string, number>([
  ...SMALL.split(' ').map((word, value) => [word, value] as const),
  ...TENS.split(' ').map((word, index) => [word, 20 + 10 * index] as const),
  ...ORDINALS.split(' ').map((word, index) => [word, index + 1] as const),
  ...[...'零一二三四五六七八九'].map((sign, value) => [sign, value] as const),
  ['oh', 0],
  ['两', 2],
  ['兩', 2],
])
/** They count what stands before them, and more may follow. */
const UNITS = new Map([
  ['十', 10],
  ['百', 100],
  ['hundred', 100],
  ['千', 1_000],
])
/** They count everything before them. */
const LARGE_UNITS = new Map([
  ['thousand', 1_000],
  ['万', 10_000],
  ['萬', 10_000],
  ['million', 1_000_000],
  ['亿', 100_000_000],
  ['億', 100_000_000],
  ['billion', 1_000_000_000],
])

/** Words with their numbers in figures, however they were written: "twenty five" is 25, and so is 二十五. */
export function withFigures(words: string[]): string[] {
  const result: string[] = []
  let number: SpokenNumber | null = null
  const endNumber = () => {
    if (number) result.push(number.text)
    number = null
  }
  for (const [index, spoken] of words.entries()) {
    const word = spoken.replace(/(?<=t)ieth$/, 'y').replace(/(?<=teen|hundred|thousand|million)th$/, '')
    const next = words[index + 1] ?? ''
    if (number?.takes(word, next)) continue
    const begun = SpokenNumber.from(word)
    endNumber()
    if (begun) number = begun
    else result.push(spoken)
  }
  endNumber()
  return result
}

class SpokenNumber {
  #whole = 0
  #group = 0
  #digits = 0
  /** What may follow is smaller. */
  #room = 0
  #decimals: string | null = null

  private constructor(private readonly figure: string | null) {}

  static from(word: string): SpokenNumber | null {
    if (/^\d/.test(word)) {
      const number = new SpokenNumber(word)
      number.#digits = Number(word)
      return number
    }
    const number = new SpokenNumber(null)
    const value = VALUES.get(word)
    if (value === undefined) return number.#takesUnit(word) ? number : null
    number.#take(value)
    return number
  }

  get text(): string {
    const value = this.#whole + this.#group + this.#digits
    if (this.#decimals) return `${value}.${this.#decimals}`
    return this.figure !== null && value === Number(this.figure) ? this.figure : String(value)
  }

  takes(word: string, next: string): boolean {
    const value = VALUES.get(word)
    if (this.#decimals !== null && value !== undefined && value < 10) {
      this.#decimals += value
      return true
    }
    if (word === 'point' && this.#decimals === null && VALUES.has(next)) {
      this.#decimals = ''
      return true
    }
    if (word === 'and' && this.#room >= 100 && VALUES.has(next)) return true
    if (value === undefined) return this.#takesUnit(word)
    if (value >= this.#room) return false
    this.#take(value)
    return true
  }

  #take(value: number): void {
    this.#digits += value
    // Twenty takes a five, and a hundred all that is less; 三百零五 has a nought between.
    if (value >= 20) this.#room = 10
    else if (value > 0) this.#room = 0
  }

  #takesUnit(word: string): boolean {
    const unit = UNITS.get(word)
    const largeUnit = LARGE_UNITS.get(word)
    if (unit) {
      this.#group += (this.#digits || 1) * unit
    } else if (largeUnit) {
      const factor = this.#decimals ? Number(this.text) : this.#group + this.#digits || 1
      this.#whole += Math.round(factor * largeUnit)
      this.#group = 0
      this.#decimals = null
    } else return false
    this.#digits = 0
    this.#room = unit ?? largeUnit!
    return true
  }
}
