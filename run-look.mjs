import { runnerImport } from 'vite'
import path from 'node:path'
await runnerImport(path.resolve(process.argv[2]), { configFile: path.resolve('vitest.config.ts') }).catch(e => { console.error(e); process.exit(1) })
