/** Yields the JSON events of a response that is streamed. Everything else in the stream is skipped. */
export async function* readEventStream(body: ReadableStream<Uint8Array>): AsyncGenerator<unknown> {
  const decoder = new TextDecoder()
  let unfinished = ''
  for await (const bytes of body) {
    const lines = (unfinished + decoder.decode(bytes, { stream: true })).split('\n')
    unfinished = lines.pop() ?? ''
    for (const line of lines) {
      const event = parseEvent(line.trim())
      if (event !== undefined) yield event
    }
  }
}

function parseEvent(line: string): unknown {
  if (!line.startsWith('data:')) return undefined
  try {
    return JSON.parse(line.slice('data:'.length))
  } catch {
    return undefined
  }
}
