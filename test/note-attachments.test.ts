import { chmod, mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { chooseFile } from './support/file-dialog'

let desktop: VirtualDesktop
let application: RunningApplication
let page: Page
let files: string

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  files = path.join(desktop.folder, 'files')
  await mkdir(files)
  // Stands in for the desktop's `xdg-open`: copies the file that it is to open.
  const opener = path.join(files, 'xdg-open')
  await writeFile(opener, `#!/bin/sh\ncp "$1" "${files}/opened"\n`)
  await chmod(opener, 0o755)
  application = await RunningApplication.start(desktop, {
    environment: { PATH: `${files}:${process.env.PATH}` },
  })
  page = await application.page()
})
afterAll(async () => {
  await application?.quit()
  await desktop.stop()
})

test('a chosen file is attached to a note, and can be opened, saved elsewhere and deleted for good', async () => {
  const plan = path.join(files, 'plan.pdf')
  await writeFile(plan, '%PDF-1.4 the plan')
  const picking = page.evaluate(() => nuv.pickAttachmentFiles())
  await chooseFile(desktop, 'Choose attachment', plan)
  const { filePaths } = await picking
  expect(filePaths).toEqual([plan])

  const added = await page.evaluate(async sourcePath => {
    const [note] = (await nuv.getSnapshot()).notes
    const answer = await nuv.addNoteAttachment({
      sessionId: note!.sessionId,
      fileName: 'plan.pdf',
      sourcePath,
    })
    return answer.ok ? { sessionId: note!.sessionId, attachmentId: answer.attachment.id } : answer.reason
  }, filePaths[0]!)
  if (typeof added === 'string') throw new Error(added)

  expect(await page.evaluate(attachment => nuv.openNoteAttachment(attachment), added)).toEqual({ ok: true })
  expect(await readFile(path.join(files, 'opened'), 'utf8')).toBe('%PDF-1.4 the plan')
  const foreign = { ...added, sessionId: 'another' }
  expect(await page.evaluate(attachment => nuv.openNoteAttachment(attachment), foreign)).toEqual({
    ok: false,
    reason: 'mismatched-session',
  })

  const saving = page.evaluate(attachment => nuv.exportNoteAttachment(attachment), added)
  await chooseFile(desktop, 'Save attachment', path.join(files, 'copy.pdf'))
  expect(await saving).toEqual({ ok: true })
  expect(await readFile(path.join(files, 'copy.pdf'), 'utf8')).toBe('%PDF-1.4 the plan')

  await page.evaluate(attachment => nuv.removeNoteAttachment(attachment), added)
  const { attachments } = (await page.evaluate(() => nuv.getSnapshot())).notes[0]!
  expect(attachments).toEqual([])
  expect(await readdir(path.join(application.userData, 'note-attachments', added.sessionId))).toEqual([])
})
