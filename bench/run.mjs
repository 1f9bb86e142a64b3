// Runs the benchmarks and prints how fast the application feels, mostly as medians of several runs. `--json`
// prints one JSON record a line. With names, only those benchmarks run: `npm run bench -- soak`.
import { availableParallelism, loadavg } from 'node:os'
import path from 'node:path'
import { runnerImport } from 'vite'

const root = path.dirname(import.meta.dirname)
const isJson = process.argv.includes('--json')
const wanted = process.argv.slice(2).filter(word => !word.startsWith('-'))
const benchmarks = [
  ['dictation', 'measureDictation'],
  ['speech', 'measureSpeech'],
  ['capsule', 'measureCapsule'],
  ['start', 'measureStart'],
  ['full-account', 'measureFullAccount'],
  ['screens', 'measureScreens'],
  ['idle', 'measureIdle'],
  ['snapshots', 'measureSnapshots'],
  ['notes', 'measureNotes'],
  ['typing', 'measureTyping'],
  ['search', 'measureSearch'],
  ['agent', 'measureAgent'],
  ['insertion', 'measureInsertion'],
  ['soak', 'measureSoak'],
]
/** Benchmarks that take many minutes, and so run only when they are named. */
const onlyByName = ['insertion', 'soak']
const chosen = benchmarks.filter(([name]) =>
  wanted.length ? wanted.includes(name) : !onlyByName.includes(name),
)

function print(measurement) {
  if (isJson) return console.log(JSON.stringify(measurement))
  const { name, value, unit, aim, met } = measurement
  console.log(`${met ? 'met   ' : 'missed'}  ${name}: ${Number(value.toPrecision(3))} ${unit} (${aim})`)
}

const [load] = loadavg()
if (load > availableParallelism()) {
  console.error(`This machine is busy (load ${load.toFixed()}): times in ms are longer than users feel them.`)
}
for (const [file, measure] of chosen) {
  const { module } = await runnerImport(path.join(root, 'bench', `${file}.ts`), { root, configFile: false })
  try {
    for (const measurement of await module[measure]()) print(measurement)
  } catch (error) {
    console.error(`${file} could not be measured: ${error.message}`)
    process.exitCode = 1
  }
}
process.exit()
