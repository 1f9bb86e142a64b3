import type { CSSProperties } from 'react'
import './SpokenLines.css'

/** How far the voice swings, half a wave at a time: words, and the pauses between them. */
const SWINGS = [7, 26, 40, 22, 46, 30, 11, 5, 19, 35, 48, 33, 17, 38, 12, 5]
const SWING_WIDTH = 18

/** The words of each line: their widths. */
const LINES = [
  [58, 34, 84, 48, 48],
  [38, 78, 28, 96, 32],
  [70, 42, 56],
]

/** The mark of the application, alive: a voice runs on, and the words below it light up as they are said. */
export function SpokenLines() {
  return (
    <div className="spoken-lines">
      <div className="spoken-lines__window">
        <svg className="spoken-lines__voice" width="612" height="80" aria-hidden>
          <path d={voice()} />
        </svg>
      </div>
      {LINES.map((words, line) => (
        <div key={words.join()} className="spoken-lines__line">
          {words.map((width, place) => {
            const position = LINES.slice(0, line).flat().length + place
            return <span key={position} style={{ width, '--word': position } as CSSProperties} />
          })}
        </div>
      ))}
    </div>
  )
}

/** One round and a window wide, so that it can run on for ever. */
function voice(): string {
  const bend = SWING_WIDTH * 0.364
  const swings = Array.from({ length: 34 }, (_, index) => {
    const height = SWINGS[index % SWINGS.length]! * (index % 2 === 0 ? -1 : 1)
    return `c${bend} ${height} ${SWING_WIDTH - bend} ${height} ${SWING_WIDTH} 0`
  })
  return `M0 40${swings.join('')}`
}
