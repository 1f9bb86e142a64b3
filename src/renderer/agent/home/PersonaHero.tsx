/*
 * Draws the bear as inline SVG, with its colours left to the classes in the stylesheet, and hides
 * it from screen readers.
 */
import './PersonaHero.css'

/** A picture of the bear that stands for the agent. */
export function PersonaHero() {
  // Later shapes cover earlier ones, so the ears come before the head, and the muzzle before the
  // nose and mouth. The face is centred on x = 80: the ears at 35 and 125 are each 45 away.
  return (
    <svg className="persona-hero" viewBox="0 0 160 132" aria-hidden>
      <g className="persona-hero__fur">
        <circle cx="35" cy="30" r="23" />
        <circle cx="125" cy="30" r="23" />
      </g>
      <g className="persona-hero__light">
        <circle cx="34" cy="29" r="11" />
        <circle cx="126" cy="29" r="11" />
      </g>
      <path
        className="persona-hero__fur"
        d="M80 12c35 0 62 25 62 60 0 36-26 54-62 54S18 108 18 72c0-35 27-60 62-60Z"
      />
      <ellipse className="persona-hero__light" cx="80" cy="92" rx="29" ry="23" />
      <g className="persona-hero__light">
        <ellipse cx="52" cy="66" rx="5" ry="6" />
        <ellipse cx="108" cy="66" rx="5" ry="6" />
      </g>
      <path className="persona-hero__fur" d="M80 90c-6 0-11-4-11-8s5-6 11-6 11 2 11 6-5 8-11 8Z" />
      <path className="persona-hero__mouth" d="M80 90v7m-11 2c3 5 8 5 11-2 3 7 8 7 11 2" />
    </svg>
  )
}
