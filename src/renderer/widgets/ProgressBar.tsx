import type { ComponentProps } from 'react'
import './ProgressBar.css'

/** A thin progress bar. `aria-label` names what is in progress. */
export const ProgressBar = (props: ComponentProps<'progress'>) => (
  <progress className="progress-bar" {...props} />
)
