/**
 * Chromium asks what there is, fetches the text and asks again as soon as the key comes. That is only a look: the page
 * fetches the text once more when it has time, or never, where none of its fields has the focus. The browser's own
 * fields fetch it once, like everybody else, but ask more often before. Editors of GNOME ask again as well, to show
 * whether one can paste, but fetch another format.
 */
const ASKED_BY_A_LOOK = 2
const FETCHED_BY_A_LOOK = 'UTF8_STRING'

/** What an application has asked of the clipboard since it was told to paste, and what that means. */
export class PasteRequests {
  /** Which formats it must fetch to have what is meant for it. */
  readonly #formats: readonly string[]
  #fetched = 0
  #mayBeLook = false
  #asked = 0
  #asksAgain = false

  constructor(formats: readonly string[]) {
    this.#formats = formats
  }

  /** "TARGETS" asks what there is. */
  add(format: string): void {
    this.#asksAgain = format === 'TARGETS'
    if (this.#asksAgain) this.#asked += 1
    if (!this.#formats.includes(format)) return
    if (this.#fetched === 0) this.#mayBeLook = format === FETCHED_BY_A_LOOK && this.#asked <= ASKED_BY_A_LOOK
    this.#fetched += 1
  }

  get hasBegun(): boolean {
    return this.#fetched + this.#asked > 0
  }

  get hasFetched(): boolean {
    return this.#fetched > 0
  }

  get hasPasted(): boolean {
    const onlyLooked = this.#mayBeLook && this.#fetched === 1 && this.#asksAgain
    return this.hasFetched && !onlyLooked
  }

  /** Whether the page has dealt with the key: then it fetches the text at once or not at all. */
  get pageHasAsked(): boolean {
    return this.#asked > ASKED_BY_A_LOOK
  }
}
