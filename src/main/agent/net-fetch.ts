import { fetchOutside } from '#shared/fetch-outside'

/** Sends requests to services that the user reaches with their own key. */
export const agentNetFetch = fetchOutside
