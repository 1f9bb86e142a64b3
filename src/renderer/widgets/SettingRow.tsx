import { type ReactNode, useId } from 'react'
import { classNames } from './class-names'
import { ControlHint } from './control-hint'
import './form.css'

interface SettingRowProps {
  label: string
  hint?: string
  /** Puts the control on a line of its own, below the label. */
  isWide?: boolean
  /** The control at the end of the row, such as a switch. */
  children?: ReactNode
}

/** A row of a settings card: the label and a hint, and at the end the control. */
export function SettingRow({ label, hint, isWide, children }: SettingRowProps) {
  const hintId = useId()
  return (
    <div className={classNames('setting-row', isWide && 'setting-row--col')}>
      <div className="setting-row__info">
        <span className="setting-row__label">{label}</span>
        {hint && (
          <span id={hintId} className="setting-row__hint">
            {hint}
          </span>
        )}
      </div>
      <ControlHint value={hint && hintId}>{children}</ControlHint>
    </div>
  )
}
