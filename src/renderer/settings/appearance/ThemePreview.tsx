import type { UserSettings } from '#shared/settings/schema'
import './ThemePreview.css'

const WIDTH = 220
const HEIGHT = 136

/** A small picture of the application in a theme. For "system", one half is light and the other dark. */
export function ThemePreview({ theme }: { theme: UserSettings['theme'] }) {
  return (
    <svg
      className="theme-preview"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="xMidYMid slice"
      aria-hidden
    >
      <Miniature tone={theme === 'dark' ? 'dark' : 'light'} />
      {theme === 'system' && (
        <svg
          x={WIDTH / 2}
          width={WIDTH}
          height={HEIGHT}
          viewBox={`${WIDTH / 2} 0 ${WIDTH} ${HEIGHT}`}
          aria-hidden
        >
          <Miniature tone="dark" />
        </svg>
      )}
    </svg>
  )
}

function Miniature({ tone }: { tone: 'light' | 'dark' }) {
  const bar = (x: number, y: number, width: number, height: number) => (
    <rect x={x} y={y} width={width} height={height} rx={height / 2} />
  )
  return (
    <g className={`theme-preview__${tone}`}>
      <rect className="theme-preview__window" width={2 * WIDTH} height={HEIGHT} />
      <g className="theme-preview__quiet">
        {[22, 36, 50, 64].map(y => (
          <g key={y}>{bar(10, y, 22, 5)}</g>
        ))}
      </g>
      <rect className="theme-preview__paper" x={42} y={8} width={190} height={140} rx={8} />
      <g className="theme-preview__strong">{bar(56, 22, 46, 6)}</g>
      <rect className="theme-preview__card" x={56} y={40} width={150} height={72} rx={7} />
      <g className="theme-preview__strong">{bar(68, 54, 64, 6)}</g>
      <g className="theme-preview__quiet">
        {bar(68, 72, 96, 5)}
        {bar(68, 87, 78, 5)}
      </g>
      {[57, 75, 93].map(y => (
        <circle key={y} className="theme-preview__dot" cx={192} cy={y} r={3.5} />
      ))}
    </g>
  )
}
