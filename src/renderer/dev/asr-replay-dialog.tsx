/*
 * Shows a dialog for choosing the run count, expected text, pace and delays of a replay, then
 * starts it and displays its runs. At each render the form state is gathered into one request,
 * which the start button hands to `useReplay`; that hook supplies the records, the running flag
 * and the error. The records feed a table, and also a summary once there is a request. While a
 * replay runs, the fields are inert and the dialog can't be closed.
 */
import { X } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { ReplayAsrRequest } from '#shared/dev/records'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { Dialog } from '../widgets/Dialog'
import { IconButton } from '../widgets/IconButton'
import { NumberField } from '../widgets/NumberField'
import { Select } from '../widgets/Select'
import { ReplaySummary, type ReplayTimings } from './ReplaySummary'
import { ReplayTable } from './ReplayTable'
import { useReplay } from './useReplay'
import '../widgets/form.css'
import './asr-replay-dialog.css'

/**
 * Leaves out `pace`, which is a word and not a number of milliseconds, and has its own `Choice`.
 */
type Delay = Exclude<keyof ReplayTimings, 'pace'>

/**
 * Each `name` is also the key in `timings`, so one loop can render and update all the delays. The
 * state starts at 0, so 0 has to stay among the `choices`.
 */
const DELAYS: { name: Delay; label: string; choices: number[] }[] = [
  { name: 'createSessionDelayMs', label: 'create_session 延迟 (ms)', choices: [0, 100, 300, 600, 1000] },
  { name: 'speakAtMs', label: 'speak-at offset (ms)', choices: [0, 100, 300, 800, 1500] },
  { name: 'readyDelayMs', label: 'ready 延迟 (ms)', choices: [0, 100, 300, 800, 1500] },
  {
    name: 'tailSilenceMs',
    label: 'Stop 前静音尾 (ms)',
    choices: [0, 100, 200, 300, 500, 800, 1200, 2000],
  },
]

interface AsrReplayDialogProps {
  /**
   * The dialog shows just the first 8 characters, but the request carries the whole id.
   */
  sessionId: string
  /** The text of the dictation in the history. It is the first suggestion for the expected text. */
  text: string
  /**
   * Withheld from `Dialog` during a replay, which blocks Escape; the X button is disabled
   * separately.
   */
  onClose: () => void
}

/** Replays a recording several times through the speech recognition, to test how timing affects the text. */
export function AsrReplayDialog({ sessionId, text, onClose }: AsrReplayDialogProps) {
  const { t } = useI18n()
  const startButton = useRef<HTMLButtonElement>(null)
  const [times, setTimes] = useState(5)
  const [timings, setTimings] = useState<ReplayTimings>({
    pace: 'realtime',
    createSessionDelayMs: 0,
    speakAtMs: 0,
    readyDelayMs: 0,
    tailSilenceMs: 0,
  })
  // `text` is only the starting value: a later change of the prop doesn't replace what has been
  // typed.
  const [expectedText, setExpectedText] = useState(text)
  // The summary takes its timings from `request`, so it doesn't follow later changes to the delay
  // fields. The expected length does come from the live field, so editing the text after a replay
  // changes what the runs are measured against.
  const { request, records, isRunning, error, start } = useReplay()
  // Spreading counts code points, so an emoji that takes two UTF-16 units counts as one character.
  const expectedChars = [...expectedText].length

  // Merges into the `timings` of this render, so one event has to pass all its changes in a single
  // call.
  const change = (changed: Partial<ReplayTimings>) => setTimings({ ...timings, ...changed })
  // `kind`, `outputMode` and `useWarm` are fixed. The mode `Choice` below offers just this one
  // value and ignores changes.
  const replay: ReplayAsrRequest = {
    sessionId,
    kind: 'history',
    outputMode: 'structure',
    useWarm: false,
    expectedText,
    times,
    ...timings,
  }
  return (
    <Dialog
      isWide
      title={t('调试回放')}
      onClose={isRunning ? undefined : onClose}
      initialFocus={startButton}
      tools={
        <IconButton label={t('关闭')} disabled={isRunning} onClick={onClose}>
          <X />
        </IconButton>
      }
      actions={
        <Button ref={startButton} variant="primary" disabled={isRunning} onClick={() => start(replay)}>
          {isRunning
            ? t('运行中 {{current}}/{{total}}', { current: records.length, total: times })
            : t('开始')}
        </Button>
      }
    >
      <p className="replay-subject">
        sess-{sessionId.slice(0, 8)} · {replay.kind}
      </p>
      <div className="replay-fields" inert={isRunning}>
        <label className="replay-fields__text">
          {t('期望文本（历史里存的，可编辑成真实完整的文本来算命中率） ·')}{' '}
          {t('{{count}} 字', { count: expectedChars })}
          <textarea
            className="setting-textarea"
            rows={2}
            spellCheck={false}
            placeholder={t('输入真实完整文本作为命中率参照')}
            value={expectedText}
            onChange={event => setExpectedText(event.target.value)}
          />
        </label>
        <div>
          {t('次数')}
          <NumberField ariaLabel={t('次数')} min={1} max={20} value={times} onChange={setTimes} />
        </div>
        <Choice
          isWide
          label={t('节奏')}
          value={timings.pace}
          onChange={pace => change({ pace: pace as ReplayTimings['pace'] })}
        >
          <option value="realtime">{t('realtime (20ms/帧)')}</option>
          <option value="fast">{t('fast (尽快)')}</option>
        </Choice>
        <Choice label={t('模式')} value={replay.outputMode} onChange={() => {}}>
          <option value={replay.outputMode}>{replay.outputMode}</option>
        </Choice>
        {DELAYS.map(({ name, label, choices }) => (
          <Choice
            key={name}
            label={t(label)}
            value={String(timings[name])}
            onChange={value => change({ [name]: Number(value) })}
          >
            {choices.map(choice => (
              <option key={choice} value={choice}>
                {name === 'tailSilenceMs' && choice === 0 ? t('0 (关)') : choice}
              </option>
            ))}
          </Choice>
        ))}
      </div>
      {error && (
        <p className="replay-error selectable" role="alert">
          {t('错误：')}
          {error}
        </p>
      )}
      <ReplayTable records={records} isRunning={isRunning} />
      {request && <ReplaySummary {...{ records, expectedChars }} timings={request} />}
    </Dialog>
  )
}

interface ChoiceProps {
  label: string
  /**
   * Ends up in `data-wide`; React omits the attribute when this is undefined.
   */
  isWide?: boolean
  value: string
  onChange: (value: string) => void
  children: ReactNode
}

/**
 * `label` is both the visible text and the accessible name of the `Select`. Values travel as
 * strings, which is why the delays are converted with `Number` when they change.
 */
function Choice({ label, isWide, ...select }: ChoiceProps) {
  return (
    <div data-wide={isWide}>
      {label}
      <Select ariaLabel={label} {...select} />
    </div>
  )
}
