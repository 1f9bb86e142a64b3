import type { Editor } from '@tiptap/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import { useCallback, useSyncExternalStore } from 'react'

/** Whether the editor has anything to undo and redo. The component renders again only when that changes. */
export function useUndoRedo(editor: Editor | null): { canUndo: boolean; canRedo: boolean } {
  const subscribe = useCallback(
    (listener: () => void) => {
      editor?.on('transaction', listener)
      return () => void editor?.off('transaction', listener)
    },
    [editor],
  )
  const canUndo = useSyncExternalStore(subscribe, () => undoRedoState(editor).canUndo)
  const canRedo = useSyncExternalStore(subscribe, () => undoRedoState(editor).canRedo)
  return { canUndo, canRedo }
}

function undoRedoState(editor: Editor | null) {
  if (!editor || editor.isDestroyed) return { canUndo: false, canRedo: false }
  return { canUndo: undoDepth(editor.state) > 0, canRedo: redoDepth(editor.state) > 0 }
}
