/**
 * Returns the time in milliseconds since the epoch, with fractions. Pages use the same clock for the times of
 * their moves.
 */
export const preciseNow = (): number => performance.timeOrigin + performance.now()
