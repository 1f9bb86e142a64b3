import type { CSSProperties } from 'react'
import './SpokenLines.css'

const WIDTH = 320
const WORD_GAP = 12
const LINE_DISTANCE = 30

/** How far the voice swings, half a wave at a time: words, and the pauses between them. */
const SWINGS = [7, 26, 40, 22, 46, 30, 11, 5, 19, 35, 48, 33, 17, 38, 12, 5]
const SWING_WIDTH = 18

const WORD_WIDTHS = [
  [58, 34, 84, 48, 48],
  [38, 78, 28, 96, 32],
  [70, 42, 56],
]

const words = WORD_WIDTHS.flatMap((line, lineIndex) =>
  line.map((width, index) => ({
    width,
    x: line.slice(0, index).reduce((left, word) => left + word + WORD_GAP, 0),
    y: lineIndex * LINE_DISTANCE,
  })),
)

/** The mark of the application, alive: a voice runs on, and the words below it light up as they are said. */
export function SpokenLines() {
  return (
    <div className="spoken-lines">
      <svg className="spoken-lines__window" viewBox={`0 0 ${WIDTH} 80`} aria-hidden>
        <path className="spoken-lines__voice" d={voice()} />
      </svg>
      <svg viewBox={`0 0 ${WIDTH} 70`} aria-hidden>
        {words.map((word, index) => (
          <rect
            key={`${word.x} ${word.y}`}
            className="spoken-lines__word"
            {...word}
            height="10"
            rx="5"
            style={{ '--word': index } as CSSProperties}
          />
        ))}
      </svg>
    </div>
  )
}

/** One round longer than what shows of it, so that it can run on for ever. */
function voice(): string {
  const bend = SWING_WIDTH * 0.364
  const count = SWINGS.length + Math.ceil(WIDTH / SWING_WIDTH)
  const swings = Array.from({ length: count }, (_, index) => {
    const height = SWINGS[index % SWINGS.length]! * (index % 2 === 0 ? -1 : 1)
    return `c${bend} ${height} ${SWING_WIDTH - bend} ${height} ${SWING_WIDTH} 0`
  })
  return `M0 40${swings.join('')}`
}
