/*
 * Draws the levels of a running microphone test as vertically centred bars, with a line of advice
 * below them. The bars come from the list of levels, while the advice depends on the single
 * current level.
 */
import { useI18n } from '../../base/i18n'
import { MIC_TEST_BARS, type RunningMicTest } from '../../recordings/mic-test-state'
import { classNames } from '../../widgets/class-names'

const WIDTH = 200
const HEIGHT = 48
const BAR_WIDTH = 8
/**
 * There is one more gap than there are bars, so both edges get the same space as the bars between
 * them. Ten bars, for example, would leave (200 - 80) / 11, about 10.9.
 */
const GAP = (WIDTH - MIC_TEST_BARS * BAR_WIDTH) / (MIC_TEST_BARS + 1)
const QUIET_LEVEL = 0.1
const LOUD_LEVEL = 0.98

/** Shows how loud the microphone is, and whether that is too quiet or too loud. */
export function MicMeter({ bars, level }: Pick<RunningMicTest, 'bars' | 'level'>) {
  const { t } = useI18n()
  // Both comparisons are strict, so exactly 0.1 or 0.98 still counts as normal. Otherwise this is
  // false and the normal text is shown.
  const advice =
    (level < QUIET_LEVEL && t('太安静 — 请靠近麦克风说话')) ||
    (level > LOUD_LEVEL && t('音量过大 — 请远离麦克风'))
  return (
    <div className="mic-meter">
      <svg width={WIDTH} height={HEIGHT} aria-hidden>
        {bars.map((bar, index) => {
          // A silent bar keeps a height of 3 and stays visible. A bar of 0.5 is 22 high and starts
          // at y = 13; a bar of 1 is 44 high, with 2 left above and below.
          const height = Math.max(3, bar * 44)
          return (
            <rect
              // biome-ignore lint/suspicious/noArrayIndexKey: the bars keep their order
              key={index}
              x={GAP + index * (BAR_WIDTH + GAP)}
              y={(HEIGHT - height) / 2}
              width={BAR_WIDTH}
              height={height}
              rx={2}
            />
          )
        })}
      </svg>
      <span className={classNames('mic-meter__advice', advice && 'mic-meter__advice--warning')} role="status">
        {advice || t('音量正常')}
      </span>
    </div>
  )
}
