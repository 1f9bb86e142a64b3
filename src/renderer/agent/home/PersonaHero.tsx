import './PersonaHero.css'

/** Who answers. */
export function PersonaHero() {
  return (
    <svg className="persona-hero" viewBox="0 0 160 136" aria-hidden>
      <g className="persona-hero__fur">
        <circle cx="38" cy="38" r="24" />
        <circle cx="122" cy="38" r="24" />
      </g>
      <g className="persona-hero__light">
        <circle cx="40" cy="40" r="12" />
        <circle cx="120" cy="40" r="12" />
      </g>
      <path
        className="persona-hero__fur"
        d="M80 18c36 0 60 24 60 56 0 34-26 54-60 54S20 108 20 74c0-32 24-56 60-56Z"
      />
      <ellipse className="persona-hero__light" cx="80" cy="94" rx="29" ry="23" />
      <g className="persona-hero__ink">
        <ellipse className="persona-hero__eye" cx="53" cy="70" rx="5" ry="6" />
        <ellipse className="persona-hero__eye" cx="107" cy="70" rx="5" ry="6" />
        <path d="M80 92c-6 0-11-4-11-8s5-6 11-6 11 2 11 6-5 8-11 8Z" />
      </g>
      <path className="persona-hero__mouth" d="M80 92v7m-11 2c3 5 8 5 11-2 3 7 8 7 11 2" />
    </svg>
  )
}
