export const SAMPLE_RATE = 16_000
/** The detector of voices takes sound in pieces of this size. */
export const WINDOW = 512

export const windowsIn = (seconds: number) => Math.round((seconds * SAMPLE_RATE) / WINDOW)
