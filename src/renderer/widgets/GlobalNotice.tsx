import { classNames } from './class-names'
import './bubbles.css'

/** A short notice, for pages without toasts. */
export function GlobalNotice({ message, className }: { message: string; className?: string }) {
  return (
    <div role="status" className={classNames('global-notice', className)}>
      {message}
    </div>
  )
}
