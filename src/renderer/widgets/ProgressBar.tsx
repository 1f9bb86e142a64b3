import type { ComponentProps } from 'react'
import './ProgressBar.css'

/** A thin line that fills. `aria-label` says what is under way. */
export const ProgressBar = (props: ComponentProps<'progress'>) => (
  <progress className="progress-bar" {...props} />
)
