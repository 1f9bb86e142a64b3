/** Time in milliseconds since the epoch, with fractions. Pages use the same clock to time their moves. */
export const preciseNow = (): number => performance.timeOrigin + performance.now()
