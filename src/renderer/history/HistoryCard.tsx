/*
 * Renders an expanded dictation with its text, its recording or length, and its commands. The
 * caller owns the inline correction: its controller feeds the correction bar and decides whether
 * the text area shows a diff, streamed text or the saved text. A correction runs on the copied
 * text, and its result is saved when the user accepts it. Expanding and the raw transcript are
 * switched through the page store, while saving and conversion to a note go through the actions.
 */
import { Check, ChevronDown, ChevronUp, Copy, Ellipsis, NotebookPen, Sparkles } from 'lucide-react'
import { useMemo } from 'react'
import { looksLikeBlockHtml } from '#shared/notes/markup-text'
import { useI18n } from '../base/i18n'
import { formatTimeOfDay } from '../base/time-labels'
import { CorrectionBar } from '../correction/CorrectionBar'
import { CorrectionDiff, StreamedText } from '../correction/CorrectionDiff'
import type { InlineCorrectionController } from '../correction/useInlineCorrection'
import { copyShownText } from '../note-text/copy-shown-text'
import { sanitizeNoteHtml } from '../note-text/sanitize'
import { RecordingPlayer } from '../recordings/RecordingPlayer'
import { formatPlaybackTime } from '../recordings/waveform'
import { Button, PlainButton } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { failureIcon, whatIsLeft } from './failure'
import type { HistoryEntryProps } from './HistoryRow'
import type { HistoryRecord } from './history-record'
import type { HistoryPageStore } from './page-state'
import type { HistoryActions } from './useHistoryActions'
import './HistoryCard.css'

interface HistoryCardProps extends HistoryEntryProps {
  /**
   * Kept in the page store, not in the card. It has an effect only if the entry has a differing
   * transcript.
   */
  showRaw: boolean
  store: HistoryPageStore
  actions: Pick<HistoryActions, 'saveStructured' | 'confirm'>
  correction: InlineCorrectionController
}

/** The open entry of the history: the whole text of a dictation, its recording, and buttons for both. */
export function HistoryCard(props: HistoryCardProps) {
  const { record, isCopied, onCopy, onMenu, showRaw, store, actions, correction } = props
  const { entry, sessionId, copyText, hasText, createdMs } = record
  const { t } = useI18n()
  const FailureIcon = failureIcon(record)
  // Comparing the transcript is worthwhile only if the entry was corrected and its raw text is
  // neither empty nor equal to the final text. This guards both the button and the transcript
  // below, so a `showRaw` left on can't show a useless copy.
  const hasOtherTranscript = entry.corrected && entry.rawText !== '' && entry.rawText !== entry.finalText

  // Ends the correction through its controller first, which hands back the text to save. Missing
  // or blank text isn't saved, so it can't overwrite the entry.
  const accept = () => {
    const text = correction.accept()
    if (text?.trim()) void actions.saveStructured(sessionId, text)
  }
  // The button passes the entry's copied text, but a retry passes the correction's original text,
  // so it starts from the same input as the first attempt.
  const structure = (text: string) => correction.start(text, 'structure')

  // Without a recording, the length and model take the player's place. The length is compared with
  // `undefined`, so 0 ms still counts as a length; 65000 ms are passed on as 65 seconds. A new
  // correction needs an idle controller and some text, whereas conversion to a note is only held
  // back while text is awaited.
  return (
    <li className="history-card" onContextMenu={event => onMenu(record, event)}>
      <div className="history-card__head">
        <PlainButton
          className="history-card__time"
          aria-expanded
          onClick={() => store.send({ type: 'row.toggleExpand', sessionId })}
        >
          <time dateTime={entry.createdAt}>{formatTimeOfDay(createdMs, 'seconds')}</time>
          <ChevronUp aria-hidden />
        </PlainButton>
        <Button size="sm" variant="ghost" disabled={!hasText} onClick={() => onCopy(record)}>
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
          {t(isCopied ? '已复制' : '复制')}
        </Button>
        <IconButton
          label={t('更多')}
          aria-haspopup="menu"
          onClick={event => onMenu(record, event, event.currentTarget)}
        >
          <Ellipsis />
        </IconButton>
      </div>

      {entry.state === 'error' && (
        <p className="history-card__failure">
          <FailureIcon aria-hidden />
          <span>
            {entry.error && <strong>{t(entry.error)}</strong>}
            {t(whatIsLeft(record))}
          </span>
        </p>
      )}
      <CorrectionBar
        {...correction}
        onAccept={accept}
        onRevert={correction.revert}
        onStop={correction.stop}
        onRetry={() => structure(correction.originalText)}
      />
      <CardText record={record} correction={correction} />

      <div className="history-card__controls">
        {entry.hasAudio ? (
          <RecordingPlayer sessionId={sessionId} source="history" />
        ) : (
          entry.durationMs !== undefined && (
            <span className="history-card__length">
              {[formatPlaybackTime(entry.durationMs / 1000), entry.model].filter(Boolean).join(' · ')}
            </span>
          )
        )}
        <div className="history-card__commands">
          {hasOtherTranscript && (
            <Button
              size="sm"
              variant="ghost"
              aria-pressed={showRaw}
              onClick={() => store.send({ type: 'raw.toggle' })}
            >
              {t('原文对比')}
              {showRaw ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
            </Button>
          )}
          <Button
            size="sm"
            variant="ghost"
            disabled={correction.status !== 'idle' || !hasText}
            onClick={() => structure(copyText)}
          >
            <Sparkles aria-hidden />
            {t('AI 结构化')}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            disabled={record.isTextAwaited}
            onClick={() => actions.confirm({ kind: 'convert_to_note', entry })}
          >
            <NotebookPen aria-hidden />
            {t('转为笔记')}
          </Button>
        </div>
      </div>
      {showRaw && hasOtherTranscript && (
        <p className="history-card__transcript selectable">{entry.rawText}</p>
      )}
    </li>
  )
}

interface CardTextProps {
  record: HistoryRecord
  correction: InlineCorrectionController
}

/**
 * Chooses the text by priority: the diff of a finished correction, then streamed text, then the
 * saved text as rich or plain text. While a correction is loading but has no text yet, the saved
 * text stays visible instead of a gap.
 */
function CardText({ record, correction }: CardTextProps) {
  const { status, originalText, displayText } = correction
  const { finalText, outputMode } = record.entry
  // Runs before the early returns because React needs the same hooks in each render. The memo
  // avoids sanitizing again while text streams in. Only structured output that looks like block
  // HTML is treated as markup; other text is rendered as plain text, so its tags appear literally.
  const html = useMemo(
    () => (outputMode === 'structure' && looksLikeBlockHtml(finalText) ? sanitizeNoteHtml(finalText) : null),
    [outputMode, finalText],
  )
  if (status === 'done') return <CorrectionDiff oldText={originalText} newText={displayText} />
  if (status === 'loading' && displayText) return <StreamedText text={displayText} />
  // An empty result of the sanitizer also fails this test, so the plain text is shown instead of
  // an empty block.
  if (html) {
    return (
      <div
        className="history-card__text history-card__text--rich selectable"
        onCopy={copyShownText}
        // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitizeNoteHtml has cleaned it
        dangerouslySetInnerHTML={{ __html: html }}
      />
    )
  }
  return record.hasText && <p className="history-card__text selectable">{record.copyText}</p>
}
