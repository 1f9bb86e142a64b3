import type { AppWindow, Drags, Drop, Rectangle } from '#desktop/contract'
import { classifyDropTarget } from '#shared/capsule/drag-payload'
import type { NativeDragPayload } from '#shared/capsule/records'
import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'
import type { RuntimeClient } from '../../runtime/client'
import type { DraggedFiles } from './dragged-files'

/** Corner radii of a note in the capsule's list. */
const PILL_RADII = { top: 18, bottom: 18 }
/**
 * Greatest height of the picture that follows the pointer. A whole expanded note would hide the place where
 * the user wants to drop it.
 */
const TALLEST_PICTURE = 120

/** Thrown when a drag can't begin. The message is for the user. */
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

/** Lets the user drag out a note. Resolves to the drop, or to `null` when the user cancels. */
export async function startNativeDrag(
  window: AppWindow,
  payload: NativeDragPayload,
  place: Rectangle | undefined,
  { files: draggedFiles, runtime }: NativeDragServices,
): Promise<Drop | null> {
  const files = await draggedFiles.handOut(payload.files)
  const isFilesOnly = payload.intent === 'file-bundle' && !payload.plainText.trim()
  if (isFilesOnly && !files.length) throw new DragRefusal(mt('没有可拖出的附件文件'))
  return loadDragAddon().startDrag(window, {
    text: payload.plainText,
    html: payload.html,
    files,
    picture: place ? [{ ...place, height: Math.min(place.height, TALLEST_PICTURE), radius: PILL_RADII }] : [],
    async mayDropText(point) {
      if (!payload.plainText.includes('\n')) return true
      // Only terminals don't support selections. They would run each line that is dropped, but pasted lines are
      // joined for them.
      const target = await runtime.probeTargetAtPoint(point).catch(() => null)
      return target?.selectionSupported !== false
    },
    mayDropFilesAlone: async point =>
      classifyDropTarget(await runtime.probeTargetAtPoint(point)) === 'dropzone',
  })
}
