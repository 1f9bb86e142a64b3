import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { type RefObject, useEffect, useState } from 'react'

const BUBBLE_MENU_UPDATE_DELAY_MS = 180

/**
 * The state of the editor once the user has paused with text selected or the cursor in a table; `null`
 * otherwise. Nothing renders between two keys, or while an input method composes a word.
 */
export function useSettledSelection(
  editor: Editor,
  shell: RefObject<HTMLElement | null>,
  menu: RefObject<HTMLElement | null>,
): EditorState | null {
  const [settled, setSettled] = useState<EditorState | null>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let isPressed = false
    const look = () => {
      if (editor.isDestroyed || editor.view.composing) return
      const hasFocus = editor.view.hasFocus() || menu.current?.contains(document.activeElement)
      setSettled(hasFocus && !isPressed && offersMenu(editor) ? editor.state : null)
    }
    const lookSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(look, BUBBLE_MENU_UPDATE_DELAY_MS)
    }
    const press = ({ button, target }: PointerEvent) => {
      if (button !== 0 || !shell.current?.contains(target as Node)) return
      isPressed = true
      look()
    }
    const release = () => {
      isPressed = false
      lookSoon()
    }
    editor.on('transaction', lookSoon)
    window.addEventListener('pointerdown', press, true)
    window.addEventListener('pointerup', release, true)
    window.addEventListener('pointercancel', release, true)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', lookSoon)
      window.removeEventListener('pointerdown', press, true)
      window.removeEventListener('pointerup', release, true)
      window.removeEventListener('pointercancel', release, true)
    }
  }, [editor, shell, menu])
  return settled
}

function offersMenu(editor: Editor): boolean {
  if (!editor.isEditable) return false
  const { doc, selection } = editor.state
  if (editor.isActive('table')) return true
  return !selection.empty && doc.textBetween(selection.from, selection.to, ' ').trim() !== ''
}
