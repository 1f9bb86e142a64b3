// Maximum lengths of the agent's memory and of what users write about their style and themselves, in UTF-16
// units. Importing them doesn't load the validation library.

export const MAX_AGENT_MEMORY_LENGTH = 4000
export const MAX_STYLE_INFLUENCES_LENGTH = 500
export const MAX_ADDITIONAL_CONTEXT_LENGTH = 1000
