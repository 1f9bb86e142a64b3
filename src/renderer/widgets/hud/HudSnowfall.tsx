import './HudSnowfall.css'

/** The style sheet gives each flake its way. */
const FLAKES = ['a', 'b', 'c', 'd', 'e', 'f']

export function HudSnowfall() {
  return (
    <div className="hud-snow" aria-hidden>
      {FLAKES.map(flake => (
        <i key={flake} />
      ))}
    </div>
  )
}
