/*
 * Draws a play button, a seekable waveform and the time of one recording, and leaves the sound
 * itself to a `RecordingPlayback`. The user's actions go to that object, and its store brings the
 * new state back through `useSyncExternalStore`, so no playback state is kept in the components.
 * The waveform works in fractions of the length, from 0 to 1, and the playback turns them into
 * seconds. The playback is open only while the surrounding view is shown.
 */
import { Pause, Play } from 'lucide-react'
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { useI18n } from '../base/i18n'
import { useIsViewShown } from '../base/view-state'
import { PlainButton } from '../widgets/Button'
import { RecordingPlayback } from './recording-playback'
import { buildPseudoWaveform, formatPlaybackTime, WAVEFORM_BAR_COUNT } from './waveform'
import './RecordingPlayer.css'

interface RecordingPlayerProps {
  sessionId: string
  /** Where the recording belongs: a dictation in the history and a note can have the same id. */
  source: 'history' | 'note'
}

/**
 * Each source has an address scheme of its own, so equal ids in the history and in a note lead to
 * different files.
 */
const SCHEMES = { history: 'nuv-recording', note: 'nuv-note-recording' } as const

/** Plays the recording of a dictation. Playback stops when another recording or view is shown. */
export function RecordingPlayer({ sessionId, source }: RecordingPlayerProps) {
  // The key contains both source and id. When either changes, React mounts a new `Player`, whose
  // clean-up stops the old sound; without the key, `useState` would keep the playback of the
  // former recording.
  return <Player key={`${source} ${sessionId}`} sessionId={sessionId} source={source} />
}

function Player({ sessionId, source }: RecordingPlayerProps) {
  const { t } = useI18n()
  const isShown = useIsViewShown()
  const [playback] = useState(() => new RecordingPlayback(sessionId, SCHEMES[source]))
  const { playingId, duration, currentTime, hasFailed } = useSyncExternalStore(
    playback.store.subscribe,
    playback.store.read,
  )
  // Hiding the view closes the playback and showing it opens it again, which resets the state and
  // reads the length anew.
  useEffect(() => {
    if (!isShown) return
    playback.open()
    return () => playback.close()
  }, [playback, isShown])

  const isPlaying = playingId !== null
  // A stopped recording is shown at 0, although the store keeps its last time after a pause; the
  // button also starts again from the beginning.
  const position = isPlaying ? currentTime : 0
  // For example, 65.4 s of 125 s gives `1:05 / 2:05`.
  const times = `${formatPlaybackTime(position)} / ${formatPlaybackTime(duration)}`
  return (
    <div className="recording-player">
      <PlainButton
        className="recording-player__button"
        aria-label={isPlaying ? t('暂停') : t('播放')}
        onClick={() => playback.toggle()}
      >
        {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
      </PlainButton>
      {hasFailed ? (
        <span role="alert">{t('录音文件已丢失或损坏，无法播放')}</span>
      ) : (
        <>
          <Waveform
            sessionId={sessionId}
            played={duration > 0 ? position / duration : 0}
            times={times}
            onSeek={fraction => playback.seek(fraction)}
          />
          <span className="recording-player__time">{times}</span>
        </>
      )}
    </div>
  )
}

interface WaveformProps {
  sessionId: string
  played: number
  times: string
  onSeek: (fraction: number) => void
}

/**
 * A twentieth of the length for each key press: 3 s in a recording of one minute.
 */
const KEY_STEP = 0.05

function Waveform({ sessionId, played, times, onSeek }: WaveformProps) {
  const { t } = useI18n()
  const heights = useMemo(() => buildPseudoWaveform(sessionId), [sessionId])

  const seekTo = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    // With the left edge at 100 and a width of 200, a press at 150 gives 0.25. The limits matter
    // while dragging, as a captured pointer can be outside the bar. A width of 0 would lead to a
    // division by zero.
    if (width > 0) onSeek(Math.min(1, Math.max(0, (clientX - left) / width)))
  }
  const handlePress = (event: PointerEvent) => {
    if (event.button !== 0) return
    // The slider gets all pointer moves until the button is released, also those outside it.
    event.currentTarget.setPointerCapture(event.pointerId)
    seekTo(event)
  }
  const handleKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key]
    // Other keys have no step and keep their normal effect, such as Tab moving the focus.
    if (!step) return
    event.preventDefault()
    onSeek(Math.min(1, Math.max(0, played + step)))
  }

  // A bar counts as played if its index divided by the bar count is below `played`: at 0.5, these
  // are bars 0 to 25 of 52.
  return (
    <div
      className="recording-player__waveform"
      role="slider"
      tabIndex={0}
      aria-label={t('录音文件')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(played * 100)}
      aria-valuetext={times}
      onPointerDown={handlePress}
      onPointerMove={event => event.currentTarget.hasPointerCapture(event.pointerId) && seekTo(event)}
      onKeyDown={handleKey}
    >
      {heights.map((height, index) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is identified by its position
          key={index}
          style={{ height }}
          data-played={index / WAVEFORM_BAR_COUNT < played}
        />
      ))}
    </div>
  )
}
