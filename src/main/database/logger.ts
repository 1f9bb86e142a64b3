/**
 * The three methods of `console` that the database code logs with.
 */
export type Logger = Pick<Console, 'info' | 'warn' | 'error'>
