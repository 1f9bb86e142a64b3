import { existsSync } from 'node:fs'
import type { AppWindow, Drags, Drop } from '#desktop/contract'
import { classifyDropTarget } from '#shared/capsule/drag-payload'
import type { NativeDragPayload } from '#shared/capsule/records'
import type { InsertTargetState } from '#shared/dictation/records'
import type { Point } from '#shared/geometry'
import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'

/** A drag that can't begin, in words for the user. */
export class DragRefusal extends Error {}

export function loadDragAddon(): Drags {
  const { drags } = getDesktop()
  if (!drags) throw new Error('Native drag addon unavailable')
  return drags
}

/** Settles when the user lets go; null when they have given up. */
export async function startNativeDrag(
  window: AppWindow,
  payload: NativeDragPayload,
  probeTarget: (point: Point) => Promise<InsertTargetState | null>,
): Promise<Drop | null> {
  const files = existingFiles(payload)
  const isFilesOnly = payload.intent === 'file-bundle' && !payload.plainText.trim()
  if (isFilesOnly && !files.length) throw new DragRefusal(mt('没有可拖出的附件文件'))
  return loadDragAddon().startDrag(window, {
    text: payload.plainText,
    html: payload.html,
    files,
    mayDropFilesAlone: async point => classifyDropTarget(await probeTarget(point)) === 'dropzone',
  })
}

/** The user may have deleted some from the disk. */
export function existingFiles({ files }: NativeDragPayload): string[] {
  return files.map(({ path }) => path).filter(path => existsSync(path))
}
