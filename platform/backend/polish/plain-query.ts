/** Search engines want the words, not the courtesy around them. */
export const plainQuery = (text: string, destination: 'ai' | 'search') =>
  destination === 'ai'
    ? text
    : text
        .replace(
          /^(?:please |can you |could you |search for |look up |find )+|^(?:请|帮我|搜索|搜|查|一下)+/iu,
          '',
        )
        .replace(/[。.?？!！]+$/u, '')
