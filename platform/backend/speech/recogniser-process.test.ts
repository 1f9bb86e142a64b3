/*
 * Runs `RecogniserProcess` with real child processes, whose programs are written to a temporary
 * folder as source text. These programs follow the message protocol of the recogniser: they send
 * `loaded` once, then answer the sound and the end of each dictation.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { waitUntil } from '../../virtual-desktop/wait-until'
import { RecogniserProcess } from './recogniser-process'

/**
 * The source of a fake recogniser that turns each piece of sound into a sentence. Its first process fails
 * when the rest of the text is due.
 */
const program = (failure: string) => `
  const fs = require('node:fs')
  const isFirst = !fs.existsSync(__filename + '.begun')
  fs.writeFileSync(__filename + '.begun', '')
  process.on('disconnect', () => process.exit())
  process.on('message', ({ speaker, sound }) => {
    if (sound) process.send({ speaker, final: String(sound[0]) })
    else if (isFirst) ${failure}
    else process.send({ speaker, done: true })
  })
  process.send('loaded')
`

/** The source of a fake recogniser that needs two milliseconds for each piece of sound. */
const SLOW_PROGRAM = `
  const taken = {}
  process.on('disconnect', () => process.exit())
  process.on('message', ({ speaker, sound }) => {
    if (!sound) return process.send({ speaker, done: true })
    for (const end = performance.now() + 2; performance.now() < end; );
    taken[speaker] = (taken[speaker] ?? 0) + 1
    process.send({ speaker, taken: taken[speaker] })
  })
  process.send('loaded')
`

// The failure strikes when the end of the dictation arrives. The second process finds the `.begun`
// file, gets all messages again and repeats both sentences; those already delivered must be
// skipped, or the result would be 1, 2, 1, 2.
test.each([
  ['breaks', 'process.exit(1)'],
  ['hangs', 'while (true);'],
])('no words are lost when a recogniser %s', async (_, failure) => {
  const folder = await mkdtemp(path.join(tmpdir(), 'recogniser-'))
  const file = path.join(folder, 'program.cjs')
  await writeFile(file, program(failure))
  // The limit of two seconds of silence keeps the hanging case short. A process caught in an
  // endless loop handles no messages, so it has to be killed.
  const recogniser = new RecogniserProcess(file, '', 60_000, 2_000)
  const sentences: string[] = []
  const hearing = recogniser.listen({ partial() {}, final: text => sentences.push(text) })
  hearing.hear(Int16Array.of(1))
  // Ensures that the process has loaded, since only then is a dictation read again, and that there
  // is a delivered sentence to skip.
  await waitUntil('the first sentence is read', () => sentences.length === 1)
  hearing.hear(Int16Array.of(2))
  await hearing.finish()
  expect(sentences).toEqual(['1', '2'])
  recogniser.close()
  await rm(folder, { recursive: true })
})

test('a dictation doesn’t have to wait until a long recording is recognised completely', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'recogniser-'))
  const file = path.join(folder, 'program.cjs')
  await writeFile(file, SLOW_PROGRAM)
  const recogniser = new RecogniserProcess(file, '', 60_000)
  const ends: string[] = []
  const say = async (name: string, pieces: number) => {
    const hearing = recogniser.listen({ partial() {}, final() {} })
    for (let piece = 0; piece < pieces; piece++) hearing.hear(Int16Array.of(1))
    await hearing.finish()
    ends.push(name)
  }
  // `say` queues all its sound before it first waits, so the recording's 500 pieces come first and
  // need at least a second. Only 50 of them are sent ahead, so the speaker's messages wait for
  // about 100 milliseconds of work instead.
  await Promise.all([say('recording', 500), say('speaker', 1)])
  expect(ends).toEqual(['speaker', 'recording'])
  recogniser.close()
  await rm(folder, { recursive: true })
})
