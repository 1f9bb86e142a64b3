/*
 * Presents the results of repeated replays of a recording as a few lines of text.
 * `summarizeReplayRuns` does the calculation from the records and the expected length; this
 * component only rates, translates and arranges its result. The first two paragraphs appear
 * whenever there is a summary, the other three only if it also has metrics with startup data.
 */
import type { ReplayAsrRequest } from '#shared/dev/records'
import { useI18n } from '../base/i18n'
import { type ReplayRunRecord, summarizeReplayRuns } from './replay-summary'

/**
 * Picked from the request, so that the summary's settings keep the same names and types as those
 * that are sent.
 */
export type ReplayTimings = Pick<
  ReplayAsrRequest,
  'pace' | 'createSessionDelayMs' | 'speakAtMs' | 'readyDelayMs' | 'tailSilenceMs'
>

interface ReplaySummaryProps {
  records: readonly ReplayRunRecord[]
  /**
   * The length that a run's text should reach. If the summary reports that the true length isn't
   * known, the first line says that the longest result of these runs was used instead.
   */
  expectedChars: number
  /** The settings with which the recording was replayed. */
  timings: ReplayTimings
}

export function ReplaySummary({ records, expectedChars, timings }: ReplaySummaryProps) {
  const { t } = useI18n()
  const summary = summarizeReplayRuns(records, expectedChars)
  // Without a summary, not even the empty box is shown.
  if (!summary) return null
  // `chars` is spread into the values of the translation below, so its keys have to match the
  // placeholders `least`, `mean` and `most`.
  const { chars, metrics, hitRate } = summary
  // Only a full 100 is good. For example, 3 hits in 4 runs are 75% and fair, 2 in 4 are 50% and
  // still fair, and 1 in 4 is bad.
  const rating = hitRate === 100 ? 'good' : hitRate >= 50 ? 'fair' : 'bad'
  const verdict = (isOk: boolean) => (isOk ? t('通过') : t('失败'))
  const yesOrNo = (isSo: boolean) => (isSo ? t('是') : t('否'))
  // Stays undefined when there are no metrics, so the condition further down has to check both.
  const startup = metrics?.startup
  return (
    <div className="replay-summary selectable" role="status">
      <p>
        <strong data-rating={rating}>
          {t(
            summary.isTruthKnown
              ? '{{completed}} 完成 · ≥期望字数（{{truth}}）命中 {{hits}}/{{completed}}（{{rate}}%）'
              : '{{completed}} 完成 · ≥期望字数（{{truth}} · 本次最长，非真值）命中 {{hits}}/{{completed}}（{{rate}}%）',
            { completed: summary.completed, truth: summary.truth, hits: summary.hits, rate: hitRate },
          )}
        </strong>{' '}
        {t(
          '· 节奏{{pace}} · create_session {{created}}ms · speak-at {{spoken}}ms · ready 延迟{{ready}}ms · 尾静音{{tail}}ms',
          {
            pace: timings.pace,
            created: timings.createSessionDelayMs,
            spoken: timings.speakAtMs,
            ready: timings.readyDelayMs,
            tail: timings.tailSilenceMs,
          },
        )}
      </p>
      <p>
        {t(
          '字数 min/avg/max ={{least}}/{{mean}}/{{most}} · 耗时 avg ={{elapsed}}ms · close = {{closes}} · 变体 {{variants}}',
          {
            ...chars,
            elapsed: summary.meanElapsedMs,
            closes: summary.closes,
            variants: summary.variants,
          },
        )}
      </p>
      {metrics && startup && (
        <>
          <p>
            {t(
              'asr-visible {{visible}} / final {{final}} · HUD 丢前文 {{drops}} · 前缀保留{{prefix}}% · 拼接 {{concat}}% · Main 映射{{mapping}}% · 吞吐 {{throughput}}',
              {
                visible: metrics.visibleEvents,
                final: metrics.finalEvents,
                drops: metrics.historyDrops,
                prefix: metrics.prefixRetention,
                concat: metrics.concatConsistency,
                mapping: metrics.mappingConsistency,
                throughput: verdict(metrics.isThroughputOk),
              },
            )}
          </p>
          <p>
            {t(
              'startup prefix {{prefix}} · pre-roll max {{preRoll}}ms · overflow {{overflow}} · recording_before_ready {{early}}',
              {
                prefix: startup.isPrefixKept ? t('保住') : t('丢失'),
                preRoll: startup.preRollMs,
                overflow: yesOrNo(startup.hasOverflowed),
                early: yesOrNo(startup.recordedBeforeReady),
              },
            )}
          </p>
          <p>
            {t('回灌样本一致性{{verdict}} · replayed/expected max {{replayed}}/{{expected}}', {
              verdict: verdict(startup.areSamplesConsistent),
              replayed: startup.replayedSamples,
              expected: startup.expectedSamples,
            })}
          </p>
        </>
      )}
    </div>
  )
}
