// The drawings of the hotkey illustrations. Each contains all its parts; the style sheet hides some of them
// and shows them again at their time.
import { ArrowRight, Check, Mic, Plus } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'

/** When a part appears, and how long that takes, in percent of the loop. */
interface Timing {
  at: number
  lasting?: number
}

const timing = ({ at, lasting = 6 }: Timing) =>
  ({ '--at': `${at}%`, '--lasting': `${lasting}%` }) as CSSProperties

/** The key at the lower left, which the user presses once or holds down. */
function Keycap({ held = false, children }: { held?: boolean; children?: ReactNode }) {
  return (
    <g className={held ? 'sci__key sci__key--held' : 'sci__key'}>
      <rect className="sci__key-side" x="14" y="112" width="32" height="28" rx="8" />
      <g className="sci__key-top">
        <rect className="sci__panel" x="14" y="108" width="32" height="28" rx="8" />
        {children ?? <circle className="sci__ink" cx="30" cy="122" r="3" />}
      </g>
    </g>
  )
}

interface LineProps extends Timing {
  x: number
  y: number
  width: number
  title?: boolean
}

/** A line of text that is being written. */
function TextLine({ x, y, width, title, ...when }: LineProps) {
  const height = title ? 6 : 5
  return (
    <rect
      className={title ? 'sci__typed sci__ink' : 'sci__typed sci__words'}
      style={timing(when)}
      x={x}
      y={y}
      width={width}
      height={height}
      rx={height / 2}
    />
  )
}

interface WaveProps {
  x: number
  y: number
  heights: number[]
  /** Delay from the movement of one sound bar to that of the next, in milliseconds. */
  stagger: number
  width: number
}

function SoundWave({ x, y, heights, stagger, width }: WaveProps) {
  return heights.map((height, index) => (
    <rect
      // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change
      key={index}
      className="sci__bar"
      style={{ '--after': `${index * stagger}ms` } as CSSProperties}
      x={x + index * width * 2}
      y={y - height / 2}
      width={width}
      height={height}
      rx={width / 2}
    />
  ))
}

export function DictationDrawing() {
  return (
    <>
      <rect className="sci__panel" x="36" y="14" width="128" height="56" rx="10" />
      <g className="sci__scene">
        <TextLine x={50} y={29} width={98} at={16} lasting={26} />
        <TextLine x={50} y={46} width={62} at={44} lasting={18} />
        <g className="sci__caret">
          <rect className="sci__ink" x="114" y="42" width="1.5" height="13" />
        </g>
      </g>
      <g className="sci__speech sci__ink">
        <SoundWave x={70} y={104} heights={[10, 16, 24, 28, 24, 16, 10]} stagger={110} width={5} />
      </g>
      <Keycap held>
        <Mic className="sci__icon" x={22} y={114} size={16} />
      </Keycap>
    </>
  )
}

const TRAIL = [
  [54, 118],
  [64, 115],
  [73, 110],
  [81, 103],
] as const

export function CapsuleDrawing() {
  return (
    <>
      <g className="sci__behind">
        <rect className="sci__panel" x="20" y="14" width="112" height="74" rx="8" />
        <rect className="sci__words" x="32" y="28" width="46" height="5" rx="2.5" />
        <rect className="sci__words" x="32" y="42" width="88" height="5" rx="2.5" />
        <rect className="sci__words" x="32" y="56" width="70" height="5" rx="2.5" />
      </g>
      <g className="sci__scene">
        {TRAIL.map(([x, y], index) => (
          <circle
            key={x}
            className="sci__appearing sci__words"
            style={timing({ at: 15 + index * 2 })}
            cx={x}
            cy={y}
            r="2.2"
          />
        ))}
        <g className="sci__popping" style={timing({ at: 23 })}>
          <rect className="sci__panel sci__panel--floating" x="88" y="30" width="94" height="84" rx="14" />
          <rect className="sci__grip" x="125" y="37" width="20" height="3" rx="1.5" />
          <TextLine x={101} y={55} width={66} at={34} lasting={12} />
          <TextLine x={101} y={70} width={56} at={47} lasting={10} />
          <TextLine x={101} y={85} width={34} at={58} lasting={7} />
        </g>
      </g>
      <Keycap>
        <Plus className="sci__icon" x={22} y={114} size={16} />
      </Keycap>
    </>
  )
}

export function NoteDrawing() {
  return (
    <>
      <rect className="sci__hud" x="14" y="26" width="64" height="26" rx="13" />
      <circle className="sci__recording" cx="29" cy="39" r="4" />
      <g className="sci__on-hud">
        <SoundWave x={43} y={39} heights={[8, 13, 8]} stagger={140} width={4} />
      </g>
      <g className="sci__scene">
        <g className="sci__popping" style={timing({ at: 26 })}>
          <rect className="sci__panel sci__panel--floating" x="104" y="18" width="78" height="98" rx="10" />
          <TextLine title x={116} y={33} width={34} at={34} />
          <TextLine x={116} y={51} width={54} at={40} lasting={8} />
          <TextLine x={116} y={65} width={54} at={48} lasting={8} />
          <TextLine x={116} y={79} width={30} at={56} />
        </g>
        <g className="sci__popping" style={timing({ at: 68 })}>
          <circle className="sci__accent" cx="178" cy="112" r="11" />
          <Check className="sci__on-accent" x={171} y={105} size={14} strokeWidth={3} />
        </g>
      </g>
      <g className="sci__flying">
        <rect className="sci__panel" x="62" y="48" width="24" height="16" rx="5" />
        <rect className="sci__words" x="67" y="54" width="14" height="4" rx="2" />
      </g>
      <Keycap />
    </>
  )
}

export function TranslateDrawing() {
  return (
    <>
      <rect className="sci__panel" x="26" y="28" width="56" height="56" rx="12" />
      <text className="sci__letter sci__ink" x="54" y="56">
        文
      </text>
      <g className="sci__scene">
        <ArrowDrawing at={18} />
        <g className="sci__popping" style={timing({ at: 28 })}>
          <rect className="sci__accent" x="118" y="28" width="56" height="56" rx="12" />
          <text className="sci__letter sci__on-accent" x="146" y="56">
            A
          </text>
        </g>
      </g>
      <Keycap />
    </>
  )
}

export function WriteDrawing() {
  return (
    <>
      <rect className="sci__panel" x="22" y="32" width="60" height="48" rx="10" />
      <rect className="sci__words" x="33" y="47" width="38" height="5" rx="2.5" />
      <rect className="sci__words" x="33" y="60" width="24" height="5" rx="2.5" />
      <g className="sci__scene">
        <ArrowDrawing at={18} />
        <g className="sci__popping" style={timing({ at: 28 })}>
          <rect className="sci__accent" x="116" y="18" width="66" height="78" rx="10" />
          <g className="sci__on-accent">
            <TextLine title x={128} y={34} width={26} at={36} />
            <TextLine x={128} y={52} width={42} at={42} lasting={10} />
            <TextLine x={128} y={66} width={30} at={52} lasting={8} />
          </g>
          <text className="sci__spark sci__on-accent" x="169" y="37">
            ✦
          </text>
        </g>
      </g>
      <Keycap />
    </>
  )
}

function ArrowDrawing({ at }: { at: number }) {
  return (
    <g className="sci__typed" style={timing({ at })}>
      <ArrowRight className="sci__arrow" x={89} y={45} size={22} />
    </g>
  )
}

/** Panes in the drawing of a parallel search: left edge, and where the line from the search bar begins. */
const PANES = [
  [14, 'top right'],
  [74, 'top'],
  [134, 'top left'],
] as const

export function DealerDrawing() {
  return (
    <>
      <rect className="sci__panel" x="40" y="14" width="120" height="24" rx="12" />
      <circle className="sci__recording" cx="54" cy="26" r="4" />
      <rect className="sci__words" x="66" y="23.5" width="56" height="5" rx="2.5" />
      <g className="sci__scene">
        {PANES.map(([x, transformOrigin], index) => (
          <g key={x}>
            <path
              className="sci__link"
              style={{ ...timing({ at: 14 + index * 7 }), transformOrigin }}
              d={`M100 38C100 56 ${x + 26} 46 ${x + 26} 66`}
            />
            <g className="sci__popping" style={timing({ at: 20 + index * 7 })}>
              <rect className="sci__panel" x={x} y="66" width="52" height="66" rx="8" />
              {[82, 96, 110].map((y, line) => (
                <rect
                  key={y}
                  className="sci__shimmering sci__words"
                  style={{ '--after': `${index * 160 + line * 120}ms` } as CSSProperties}
                  x={x + 10}
                  y={y}
                  width={line === 2 ? 20 : 32}
                  height="5"
                  rx="2.5"
                />
              ))}
            </g>
          </g>
        ))}
      </g>
    </>
  )
}
