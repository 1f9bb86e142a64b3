import './HudSnowfall.css'

/** One element for each snowflake. The style sheet gives each a path of its own. */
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
