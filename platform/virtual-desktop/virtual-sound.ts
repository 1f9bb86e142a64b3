import { once } from 'node:events'
import path from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { text as readAll } from 'node:stream/consumers'
import type { Launch } from './virtual-desktop'
import { waitUntil } from './wait-until'

/** Sound as 16-bit samples of one channel. */
export interface Samples {
  samples: Int16Array
  sampleRate: number
}

/**
 * A sound server without hardware. Programs play on its "speaker", which can be recorded, and record from its
 * "microphone", into which a test can speak. Both are the default devices.
 */
export interface VirtualSound {
  /** Plays a WAV file or samples into the microphone. Resolves when all of it was played. */
  speak(sound: string | Samples): Promise<void>
  /** Starts to record at 16 kHz. Sound that begins after this has resolved is recorded completely. */
  record(from: 'speaker' | 'microphone'): Promise<Recording>
}

export interface Recording {
  /** The samples that were recorded so far. */
  heard(): Samples
  stop(): Promise<Samples>
}

const recordingRate = 16_000
/** Options for players. With a shorter buffer, a busy machine would leave gaps in the sound. */
const intoMicrophone = ['--device=mouth', '--latency-msec=150']

type Run = (command: string, args: string[], input?: Buffer) => Promise<string>

export async function startSoundServer(
  folder: string,
  environment: NodeJS.ProcessEnv,
  launch: Launch,
): Promise<VirtualSound> {
  const socket = path.join(folder, 'run', 'sound')
  environment.PULSE_SERVER = `unix:${socket}`
  launch('pulseaudio', [
    '-n',
    '--daemonize=no',
    '--use-pid-file=no',
    '--exit-idle-time=-1',
    '--disallow-exit',
    `--load=module-native-protocol-unix socket=${socket} auth-anonymous=1`,
    '--load=module-null-sink sink_name=speaker sink_properties=device.description=Speaker',
    '--load=module-null-sink sink_name=mouth norewinds=1 sink_properties=device.description=Mouth',
    '--load=module-remap-source source_name=microphone master=mouth.monitor source_properties=device.description=Microphone',
  ])
  const run: Run = async (command, args, input) => {
    const program = launch(command, args, { stdio: ['pipe', 'pipe', 'ignore'] })
    const ended = once(program, 'close')
    ;(program.stdin as Writable).end(input)
    const output = await readAll(program.stdout as Readable)
    const [code] = await ended
    if (code !== 0) throw new Error(`${command} failed`)
    return output
  }
  await waitUntil('the sound server answers', () => run('pactl', ['info']).then(() => true))
  await reduceDelay(['speaker', 'mouth'], launch, run)

  return {
    async speak(sound) {
      if (typeof sound === 'string') {
        await run('paplay', [...intoMicrophone, sound])
        return
      }
      const { samples, sampleRate } = sound
      const bytes = Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength)
      await run('pacat', ['--playback', ...intoMicrophone, ...rawFormat(sampleRate)], bytes)
    },

    async record(from) {
      const device = from === 'speaker' ? 'speaker.monitor' : 'microphone'
      const recorder = launch(
        'parec',
        [`--device=${device}`, '--latency-msec=20', ...rawFormat(recordingRate)],
        { stdio: ['ignore', 'pipe', 'ignore'] },
      )
      const chunks: Buffer[] = []
      const output = recorder.stdout as Readable
      output.on('data', chunk => chunks.push(chunk))
      // Waits for the first data, after which nothing is missed. A silent device delivers data, too.
      await once(output, 'data')
      const heard = () => {
        const bytes = Buffer.concat(chunks)
        const samples = new Int16Array(bytes.length >> 1)
        for (let index = 0; index < samples.length; index++) samples[index] = bytes.readInt16LE(index * 2)
        return { samples, sampleRate: recordingRate }
      }
      return {
        heard,
        async stop() {
          const ended = once(recorder, 'close')
          recorder.kill()
          await ended
          return heard()
        },
      }
    },
  }
}

/**
 * A device without hardware passes sound on in blocks of two seconds unless a listener asks for less delay.
 * So start a permanent listener for each device, and suspend the device for a moment to make it notice that
 * listener at once.
 */
async function reduceDelay(devices: string[], launch: Launch, run: Run): Promise<void> {
  for (const device of devices) launch('parec', [`--device=${device}.monitor`, '--latency-msec=20'])
  await waitUntil('the listeners are there', async () => {
    const listeners = await run('pactl', ['list', 'short', 'source-outputs'])
    return listeners.match(/parec|protocol-native/g)?.length === devices.length
  })
  for (const state of ['1', '0'])
    await Promise.all(devices.map(device => run('pactl', ['suspend-sink', device, state])))
}

function rawFormat(sampleRate: number): string[] {
  return ['--raw', '--format=s16le', '--channels=1', `--rate=${sampleRate}`]
}
