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
  ['幺', 1],
  ['两', 2],
  ['兩', 2],
])
/** Units that multiply only the number right before them; a smaller number can follow. */
const UNITS = new Map([
  ['十', 10],
  ['百', 100],
  ['hundred', 100],
  ['千', 1_000],
])
/** Units that multiply the whole number before them, as in "two hundred thousand". */
const LARGE_UNITS = new Map([
  ['thousand', 1_000],
  ['万', 10_000],
  ['萬', 10_000],
  ['million', 1_000_000],
  ['亿', 100_000_000],
  ['億', 100_000_000],
  ['billion', 1_000_000_000],
])

/** Replaces numbers that are written in words by digits: "twenty five" and 二十五 both become "25". */
export function withFigures(words: string[]): string[] {
  const result: string[] = []
  let number: SpokenNumber | null = null
  const endNumber = () => {
    if (number) result.push(number.text)
    number = null
  }
  for (const [index, spoken] of words.entries()) {
    const word = spoken.replace(/(?<=t)ieth$/, 'y').replace(/(?<=teen|hundred|thousand|million)th$/, '')
    if (number?.takes(word, words.slice(index + 1, index + 4))) continue
    endNumber()
    number = SpokenNumber.from(word)
    if (!number) result.push(spoken)
  }
  endNumber()
  return withHoursFirst(result)
}

/** Puts the hour before the minutes: "ten past five" becomes "5 10". */
function withHoursFirst(words: string[]): string[] {
  return words.flatMap((word, index) => {
    const isTime = (at: number) => words[at] === 'past' && /^\d+$/.test(`${words[at - 1]}${words[at + 1]}`)
    if (isTime(index)) return []
    if (isTime(index + 1)) return words[index + 2]!
    return isTime(index - 1) ? words[index - 2]!.padStart(2, '0') : word
  })
}

/** A number that is put together word by word. */
class SpokenNumber {
  /**
   * The value in three parts: the words up to the last thousand or million, those up to the last hundred, and
   * the rest.
   */
  #large = 0
  #hundreds = 0
  #ones = 0
  #decimals: string | null = null
  /**
   * Only a value smaller than this can still be added to the number: "twenty five" is one number, "five
   * twenty" are two.
   */
  #room = 0

  /** `figure` is the number as it was written, if it was written in digits. */
  private constructor(private readonly figure: string | null = null) {}

  static from(word: string): SpokenNumber | null {
    if (/^\d/.test(word)) {
      const number = new SpokenNumber(word)
      number.#ones = Number(word)
      return number
    }
    const number = new SpokenNumber()
    return number.#takesUnit(word) || number.#takesValue(VALUES.get(word)) ? number : null
  }

  get text(): string {
    const value = this.#large + this.#hundreds + this.#ones
    if (this.#decimals) return `${value}.${this.#decimals}`
    return this.figure !== null && value === Number(this.figure) ? this.figure : String(value)
  }

  /** Adds a word if it belongs to this number. Returns whether it does. `next` holds the three words after it. */
  takes(word: string, next: string[]): boolean {
    const value = VALUES.get(word)
    if (this.#decimals !== null && value !== undefined) {
      this.#decimals += value
      return true
    }
    const goesOn = VALUES.has(next[0] ?? '')
    // 点 is the decimal point in 三点五公斤, but means "o'clock" in 三点二十, 三点零五分 and 两点三刻.
    const isPoint = word === 'point' || (/[点點]/.test(word) && !/^零?.[十分刻]/.test(next.join('')))
    if (isPoint && goesOn && this.#decimals === null) {
      this.#decimals = ''
      return true
    }
    if (word === 'and' && goesOn && this.#room >= 100) return true
    return this.#takesUnit(word) || (value !== undefined && value < this.#room && this.#takesValue(value))
  }

  #takesValue(value: number | undefined): boolean {
    if (value === undefined) return false
    this.#ones += value
    // After a zero, another digit may follow: 三百零五 is 305.
    if (value > 0) this.#room = value < 20 ? 0 : 10
    return true
  }

  #takesUnit(word: string): boolean {
    const unit = UNITS.get(word)
    const largeUnit = LARGE_UNITS.get(word)
    if (unit) this.#hundreds += (this.#ones || 1) * unit
    else if (largeUnit) {
      const count = this.#decimals ? Number(this.text) : this.#hundreds + this.#ones || 1
      this.#large += Math.round(count * largeUnit)
      this.#hundreds = 0
      this.#decimals = null
    } else return false
    this.#ones = 0
    this.#room = unit ?? largeUnit!
    return true
  }
}
