import { createParser } from 'eventsource-parser'

/** Returns the data of each server-sent event in a response. */
export async function* readSseEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  const arrived: string[] = []
  const parser = createParser({ onEvent: event => arrived.push(event.data) })
  for await (const bytes of body) {
    parser.feed(decoder.decode(bytes, { stream: true }))
    yield* arrived.splice(0)
  }
  // Completes the last event if the stream has ended without the blank line behind it.
  parser.feed(`${decoder.decode()}\n\n`)
  yield* arrived
}
