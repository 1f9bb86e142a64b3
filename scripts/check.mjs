// Formats, lints and type-checks. `--write` also fixes every problem that can be fixed automatically.
import { spawn } from 'node:child_process'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))
const bin = path.join(root, 'node_modules', '.bin')
const environments = [
  'src/shared',
  'src/main',
  'src/dealer-helper',
  'src/bridge',
  'src/renderer',
  'platform',
  'platform/desktop/chromium/page',
  '.',
]

function run(command, args) {
  return new Promise(resolve => {
    const child = spawn(path.join(bin, command), args, { cwd: root })
    let output = ''
    child.stdout.on('data', chunk => (output += chunk))
    child.stderr.on('data', chunk => (output += chunk))
    child.on('close', code => resolve({ failed: code !== 0, output }))
  })
}

const write = process.argv.includes('--write') ? ['--write'] : []
const results = await Promise.all([
  run('biome', ['check', '--error-on-warnings', ...write, '.']),
  ...environments.map(folder => run('tsc', ['-p', folder, '--pretty', 'false'])),
])
for (const { failed, output } of results) if (failed) process.stdout.write(output)
process.exitCode = results.some(result => result.failed) ? 1 : 0
