// Prints the felt speed of the application: each figure is the median of several runs. `--json` gives one record a
// line.
import path from 'node:path'
import { runnerImport } from 'vite'

const root = path.dirname(import.meta.dirname)
const isJson = process.argv.includes('--json')
const benchmarks = [
  ['dictation', 'measureDictation'],
  ['start', 'measureStart'],
  ['idle', 'measureIdle'],
  ['snapshots', 'measureSnapshots'],
  ['search', 'measureSearch'],
]

function print(measurement) {
  if (isJson) return console.log(JSON.stringify(measurement))
  const { name, value, unit, aim, met } = measurement
  console.log(`${met ? 'met   ' : 'missed'}  ${name}: ${Number(value.toPrecision(3))} ${unit} (${aim})`)
}

for (const [file, measure] of benchmarks) {
  const { module } = await runnerImport(path.join(root, 'bench', `${file}.ts`), { root, configFile: false })
  for (const measurement of await module[measure]()) print(measurement)
}
process.exit()
