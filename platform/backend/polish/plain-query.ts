/**
 * Turns a spoken question into a search query without a language model: removes phrases like "please search
 * for" and the last punctuation mark. AI chats get the question unchanged.
 */
export const plainQuery = (text: string, destination: 'ai' | 'search') =>
  destination === 'ai'
    ? text
    : text
        .replace(
          /^(?:please |can you |could you |search for |look up |find )+|^(?:请|帮我|搜索|搜|查|一下)+/iu,
          '',
        )
        .replace(/[。.?？!！]+$/u, '')
