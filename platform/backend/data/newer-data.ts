/** A later version of the application has written the file: this one would misread it, and spoil it. */
export class NewerDataError extends Error {
  constructor(file: string) {
    super(`${file} comes from a newer version`)
  }
}
