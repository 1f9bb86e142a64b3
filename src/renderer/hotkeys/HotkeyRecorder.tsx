import {
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { PlainButton } from '../widgets/Button'
import { classNames } from '../widgets/class-names'
import { IS_MAC } from '../widgets/platform'
import { Tooltip } from '../widgets/Tooltip'
import { useWindowEvent } from '../widgets/useWindowEvent'
import { formatAccelerator } from './format-accelerator'
import { HotkeyRecording, type HotkeyScope, type RecordingOwner } from './hotkey-recording'
import { readPrintedKeys } from './printed-keys'
import './HotkeyRecorder.css'

export interface HotkeyRecorderControls {
  beginRecording(): void
}

interface HotkeyRecorderProps {
  value: string
  /** Called with a pressed hotkey. Returns false if it can't be used, after telling the user why. */
  mayHave: (accelerator: string) => boolean
  /**
   * Called with the new hotkey, or with an empty text to clear it. After a recording, the registered hotkeys
   * work again when the returned promise settles.
   */
  onChange: (accelerator: string) => unknown
  onRecordingChange?: (isRecording: boolean) => void
  /** Called with a hotkey that the system reserves for itself, and the reason to show. */
  onBlocked?: (accelerator: string, reason: string) => void
  allowEmpty?: boolean
  /** Whether the hotkey works at any time (`global`) or only while a dictation records (`session-action`). */
  scope?: HotkeyScope
  emptyLabel?: string
  /** What the hotkey does, for screen readers. */
  ariaLabel?: string
  ref?: Ref<HotkeyRecorderControls>
}

/** A button that shows a hotkey and, when pressed, records another one, which the parent has to save. */
export function HotkeyRecorder({
  value,
  mayHave,
  onChange,
  onRecordingChange,
  onBlocked,
  allowEmpty = false,
  scope = 'global',
  emptyLabel,
  ariaLabel,
  ref,
}: HotkeyRecorderProps) {
  const { t } = useI18n()
  const control = useRef<HTMLDivElement>(null)
  const [isRecording, setRecording] = useState(false)
  const recording = useHotkeyRecording(isRecording, {
    scope,
    isAskedByDesktop: useSnapshot(({ permissions }) => permissions.isAskedByDesktop),
    mayHave,
    accept: onChange,
    refuse: (accelerator, reason) => onBlocked?.(accelerator, t(reason)),
    showRecording: setRecording,
    finished: () => control.current?.blur(),
  })
  const tellRecording = useEffectEvent(() => onRecordingChange?.(isRecording))
  // biome-ignore lint/correctness/useExhaustiveDependencies: reports each change of `isRecording`
  useEffect(() => tellRecording(), [isRecording])

  const beginRecording = () => {
    control.current?.focus()
    void recording.begin()
  }
  useImperativeHandle(ref, () => ({ beginRecording }))

  const isClearable = allowEmpty && value !== '' && !isRecording
  const handlePress = (event: MouseEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    beginRecording()
  }
  const handleKey = (event: KeyboardEvent) => {
    if (isRecording) return
    const isDeletion = event.key === 'Delete' || event.key === 'Backspace'
    if (isDeletion && isClearable) void onChange('')
    else if (event.key === 'Enter' || event.key === ' ') beginRecording()
    else return
    event.preventDefault()
  }

  const emptyText = allowEmpty ? (emptyLabel ?? t('未配置')) : ''
  const text = value ? formatAccelerator(value, t) : emptyText
  const shownText = isRecording ? t('请按下快捷键…') : text
  return (
    <div className="hotkey-recorder-field">
      {/* biome-ignore lint/a11y/useSemanticElements: a real button would be pressed by the keys that are recorded */}
      <div
        ref={control}
        className={classNames(
          'hotkey-recorder',
          isClearable && 'hotkey-recorder--with-clear',
          allowEmpty && !value && 'hotkey-recorder--empty',
        )}
        role="button"
        tabIndex={0}
        aria-pressed={isRecording}
        aria-keyshortcuts={isClearable ? 'Delete' : undefined}
        aria-label={ariaLabel && `${ariaLabel}: ${shownText}`}
        onMouseDown={handlePress}
        onKeyDown={handleKey}
        onBlur={recording.leave}
      >
        {isRecording ? (
          <span className="hotkey-recorder__prompt">{shownText}</span>
        ) : (
          <HotkeyText text={text} />
        )}
      </div>
      {isClearable && (
        <PlainButton
          className="hotkey-recorder__clear"
          tabIndex={-1}
          aria-label={t('清除')}
          onClick={() => void onChange('')}
        >
          ×
        </PlainButton>
      )}
    </div>
  )
}

function useHotkeyRecording(isRecording: boolean, owner: RecordingOwner): HotkeyRecording {
  const api = useDesktopApi()
  const [recording] = useState(() => new HotkeyRecording(api, IS_MAC, owner, readPrintedKeys))
  useLayoutEffect(() => recording.serve(owner))
  useEffect(() => api.onHotkeyRecorded(event => recording.keyRecorded(event)), [api, recording])
  useEffect(() => recording.cancel, [recording])

  // While recording, keys must not do anything else in the page. That is also true on macOS, where the
  // runtime program reports the keys, not the page.
  const keepFromPage = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  useWindowEvent(
    'keydown',
    event => {
      keepFromPage(event)
      recording.keyDown(event)
    },
    isRecording,
  )
  useWindowEvent(
    'keyup',
    event => {
      keepFromPage(event)
      recording.keyUp(event)
    },
    isRecording,
  )
  return recording
}

/** The text of the hotkey. If it is cut off, a tooltip shows all of it. */
function HotkeyText({ text }: { text: string }) {
  const box = useRef<HTMLSpanElement>(null)
  const [isCutOff, setCutOff] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another width
  useLayoutEffect(() => {
    const measure = () => setCutOff(box.current!.scrollWidth > box.current!.clientWidth)
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(box.current!)
    return () => sizes.disconnect()
  }, [text])
  return (
    <span ref={box} className="hotkey-recorder__display">
      {isCutOff ? (
        <Tooltip content={text}>
          <span>{text}</span>
        </Tooltip>
      ) : (
        text
      )}
    </span>
  )
}
