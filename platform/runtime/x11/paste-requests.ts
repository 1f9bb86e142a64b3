/**
 * As soon as the paste key arrives, Chromium requests the list of formats, fetches the text and requests the
 * list again. That is only a check: the page fetches the text once more when it has time, or never when none
 * of its fields has the focus. The browser's own fields fetch the text once, like other programs, but request
 * the list more often before. Editors of GNOME request the list again, too, to show whether one can paste,
 * but fetch the text in another format.
 */
const LISTS_IN_CHECK = 2
const FORMAT_IN_CHECK = 'UTF8_STRING'

/** Tells from an application's clipboard requests since the paste key whether it has pasted the text. */
export class PasteRequests {
  /** The application has to fetch one of these formats to get the pasted content. */
  readonly #formats: readonly string[]
  #fetched = 0
  #mayBeLook = false
  #asked = 0
  #asksAgain = false

  constructor(formats: readonly string[]) {
    this.#formats = formats
  }

  /** Records a request. The format "TARGETS" asks for the list of formats. */
  add(format: string): void {
    this.#asksAgain = format === 'TARGETS'
    if (this.#asksAgain) this.#asked += 1
    if (!this.#formats.includes(format)) return
    if (this.#fetched === 0) this.#mayBeLook = format === FORMAT_IN_CHECK && this.#asked <= LISTS_IN_CHECK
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

  /** Whether a page in Chromium has processed the paste key, and so fetches the text now or not at all. */
  get pageHasAsked(): boolean {
    return this.#asked > LISTS_IN_CHECK
  }
}
