export const SAMPLE_RATE = 16_000
/** Number of samples that the voice detector takes at a time. */
export const WINDOW = 512

export const windowsIn = (seconds: number) => Math.round((seconds * SAMPLE_RATE) / WINDOW)
