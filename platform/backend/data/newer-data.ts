/**
 * Thrown when a later version of the application has written a file: this version would misread and damage
 * it.
 */
export class NewerDataError extends Error {
  constructor(file: string) {
    super(`${file} comes from a newer version`)
  }
}
