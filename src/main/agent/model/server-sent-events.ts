import { createParser } from 'eventsource-parser'

/** The data of each event. */
export async function* readSseEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  const arrived: string[] = []
  const parser = createParser({ onEvent: event => arrived.push(event.data) })
  for await (const bytes of body) {
    parser.feed(decoder.decode(bytes, { stream: true }))
    yield* arrived.splice(0)
  }
  // The last event counts also when the blank line that should end it never came.
  parser.feed(`${decoder.decode()}\n\n`)
  yield* arrived
}
