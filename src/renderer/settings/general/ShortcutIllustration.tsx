import { type ReactNode, useSyncExternalStore } from 'react'
import type { ActionHotkeySlot } from '#shared/hotkeys/action-hotkeys'
import { classNames } from '../../widgets/class-names'
import { isWindowIdle, subscribeWindowActivity } from '../../widgets/window-activity'
import {
  CapsuleDrawing,
  DealerDrawing,
  DictationDrawing,
  NoteDrawing,
  TranslateDrawing,
  WriteDrawing,
} from './drawings'
import './ShortcutIllustration.css'

export type IllustrationKind = 'dictation' | 'capsule' | ActionHotkeySlot

const DRAWINGS: Record<IllustrationKind, () => ReactNode> = {
  dictation: DictationDrawing,
  capsule: CapsuleDrawing,
  note: NoteDrawing,
  translate: TranslateDrawing,
  dealer: DealerDrawing,
  write: WriteDrawing,
}

/** A short animation that shows in a loop what a hotkey does. */
export function ShortcutIllustration({ kind }: { kind: IllustrationKind }) {
  const isPaused = useSyncExternalStore(subscribeWindowActivity, isWindowIdle)
  const Drawing = DRAWINGS[kind]
  return (
    <svg
      className={classNames('sci', `sci--${kind}`, isPaused && 'sci--paused')}
      viewBox="0 0 200 150"
      aria-hidden
    >
      <Drawing />
    </svg>
  )
}
