import { access, copyFile, mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { bundleAttachmentNames } from '#shared/notes/file-names'
import type { NoteAttachment } from '#shared/notes/records'
import { flushContent } from '../../base/flush'

export const exportFiles = { access, copyFile, flushContent, mkdir, readdir, rm, writeFile }
export type ExportFiles = typeof exportFiles

/**
 * Names that a new note can't have in this folder, in lower case for `uniqueExportName`. They also count
 * without `.md`, because a note is exported as a file or as a folder.
 */
export async function takenNames(folder: string, files: ExportFiles): Promise<Set<string>> {
  const names = await files.readdir(folder).catch(() => [])
  return new Set(names.map(name => name.toLowerCase()).flatMap(name => [name, name.replace(/\.md$/, '')]))
}

export async function hasFiles(attachments: NoteAttachment[], files: ExportFiles): Promise<boolean> {
  const found = await Promise.all(attachments.map(({ filePath }) => succeeds(files.access(filePath))))
  return found.includes(true)
}

/** Writes a note to a new file. Never replaces an existing file, and leaves no incomplete one. */
export async function writeNoteFile(file: string, markdown: string, files: ExportFiles): Promise<void> {
  try {
    await files.writeFile(file, markdown, { flag: 'wx', flush: true })
  } catch (error) {
    const isOther = (error as NodeJS.ErrnoException).code === 'EEXIST'
    if (!isOther) await succeeds(files.rm(file, { force: true }))
    throw error
  }
}

/** Writes a note and its attachments to a new folder. Returns how many attachments couldn't be copied. */
export async function writeBundle(
  folder: string,
  markdown: string,
  attachments: NoteAttachment[],
  files: ExportFiles,
): Promise<number> {
  await files.mkdir(folder)
  try {
    await files.writeFile(path.join(folder, 'note.md'), markdown, { flush: true })
  } catch (error) {
    await succeeds(files.rm(folder, { recursive: true, force: true }))
    throw error
  }
  return copyAttachmentsToAssets(attachments, path.join(folder, 'assets'), files)
}

async function copyAttachmentsToAssets(
  attachments: NoteAttachment[],
  assets: string,
  files: ExportFiles,
): Promise<number> {
  if (!(await hasFiles(attachments, files))) return attachments.length
  await succeeds(files.mkdir(assets))
  const names = bundleAttachmentNames(attachments)
  let missing = 0
  for (const { id, filePath } of attachments) {
    const copy = path.join(assets, names.get(id)!)
    if (await succeeds(files.copyFile(filePath, copy).then(() => files.flushContent(copy)))) continue
    await succeeds(files.rm(copy, { force: true }))
    missing++
  }
  return missing
}

function succeeds(work: Promise<unknown>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  )
}
