// What the agent may be told of its user, in UTF-16 units. For pages too: the validator stays with the records.

export const MAX_AGENT_MEMORY_LENGTH = 4000
export const MAX_STYLE_INFLUENCES_LENGTH = 500
export const MAX_ADDITIONAL_CONTEXT_LENGTH = 1000
