import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, open, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { modelIn } from '../recogniser/model'
import { FetchFailure } from './fetch-failure'

export type Unpacking = {
  archive: string
  /** Folder for incomplete files. In the end it is renamed to `folder`, so both must be on the same disk. */
  workFolder: string
  /** Folder of the model. It appears only when the model is complete. */
  folder: string
  signal: AbortSignal
}

export async function unpackModel({ archive, workFolder, folder, signal }: Unpacking): Promise<void> {
  await rm(workFolder, { recursive: true, force: true })
  await mkdir(workFolder)
  try {
    await extractFiles(archive, workFolder, signal)
    if (!modelIn(workFolder)) throw new FetchFailure('damaged')
    for (const name of await readdir(workFolder)) await settleOnDisk(path.join(workFolder, name))
    // Delete an existing folder: it has no usable model. Perhaps the user has begun to copy one there.
    await rm(folder, { recursive: true, force: true })
    await rename(workFolder, folder)
  } finally {
    await rm(workFolder, { recursive: true, force: true })
  }
}

/** Unpacks only the files directly in the archive's main folder. Deeper ones are sample recordings. */
async function extractFiles(archive: string, folder: string, signal: AbortSignal): Promise<void> {
  const { extract } = await import('tar')
  // Decompress with a low priority, since a dictation may need the processor meanwhile.
  const bzip2 = spawn('nice', ['bzip2', '--decompress', '--stdout', archive], {
    stdio: ['ignore', 'pipe', 'inherit'],
    signal,
  })
  const ended = once(bzip2, 'close')
  const files = extract({
    cwd: folder,
    strip: 1,
    strict: true,
    preserveOwner: false,
    filter: (name, entry) => 'type' in entry && entry.type === 'File' && name.split('/').length === 2,
  })
  await Promise.all([ended, pipeline(bzip2.stdout, files, { signal })])
  if (bzip2.exitCode !== 0) throw new Error(`bzip2 ended with ${bzip2.exitCode ?? bzip2.signalCode}`)
}

async function settleOnDisk(file: string): Promise<void> {
  const handle = await open(file)
  await handle.sync().finally(() => handle.close())
}
