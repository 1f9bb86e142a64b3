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
  /** Asked about each hotkey that was pressed. Whoever says no has told the user why. */
  mayHave: (accelerator: string) => boolean
  /** Gets the new hotkey, empty when it was cleared. The registered ones act again when its promise settles. */
  onChange: (accelerator: string) => unknown
  onRecordingChange?: (isRecording: boolean) => void
  /** Told of a key that nobody can choose, with the reason to show. */
  onBlocked?: (accelerator: string, reason: string) => void
  allowEmpty?: boolean
  /** `session-action` for the keys that work only while a dictation records. */
  scope?: HotkeyScope
  emptyLabel?: string
  /** What the hotkey does, for those who hear the page. */
  ariaLabel?: string
  ref?: Ref<HotkeyRecorderControls>
}

/** Shows a hotkey; pressed, it takes the next key for another one. It stores nothing itself. */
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is told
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

  // Whatever is pressed now is meant for the recorder alone, on macOS too, where the system reads it.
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

/** A text that is cut off shows whole to those who point at it. */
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
