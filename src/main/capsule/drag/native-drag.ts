import type { AppWindow, Drags, Drop } from '#desktop/contract'
import { classifyDropTarget } from '#shared/capsule/drag-payload'
import type { NativeDragPayload } from '#shared/capsule/records'
import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'
import type { RuntimeClient } from '../../runtime/client'
import type { DraggedFiles } from './dragged-files'

/** A drag that can't begin, in words for the user. */
export class DragRefusal extends Error {}

export function loadDragAddon(): Drags {
  const { drags } = getDesktop()
  if (!drags) throw new Error('Native drag addon unavailable')
  return drags
}

export interface NativeDragServices {
  files: Pick<DraggedFiles, 'handOut'>
  runtime: Pick<RuntimeClient, 'probeTargetAtPoint'>
}

/** Settles when the user lets go; null when they have given up. */
export async function startNativeDrag(
  window: AppWindow,
  payload: NativeDragPayload,
  { files: draggedFiles, runtime }: NativeDragServices,
): Promise<Drop | null> {
  const files = await draggedFiles.handOut(payload.files)
  const isFilesOnly = payload.intent === 'file-bundle' && !payload.plainText.trim()
  if (isFilesOnly && !files.length) throw new DragRefusal(mt('没有可拖出的附件文件'))
  return loadDragAddon().startDrag(window, {
    text: payload.plainText,
    html: payload.html,
    files,
    mayDropFilesAlone: async point =>
      classifyDropTarget(await runtime.probeTargetAtPoint(point)) === 'dropzone',
  })
}
