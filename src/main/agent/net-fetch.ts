import { fetchOutside } from '#shared/fetch-outside'

/** Reaches services for which the user has keys of their own. */
export const agentNetFetch = fetchOutside
