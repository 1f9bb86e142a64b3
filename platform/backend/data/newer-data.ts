/** Thrown for a file that a newer version has written: this version would misread and damage it. */
export class NewerDataError extends Error {
  constructor(file: string) {
    super(`${file} comes from a newer version`)
  }
}
