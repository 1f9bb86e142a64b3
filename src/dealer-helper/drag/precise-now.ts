/** Milliseconds since the epoch with fractions, by the clock that pages stamp their moves with. */
export const preciseNow = (): number => performance.timeOrigin + performance.now()
