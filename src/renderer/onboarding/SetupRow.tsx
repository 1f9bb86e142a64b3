import type { ReactNode } from 'react'

interface SetupRowProps {
  icon?: ReactNode
  label: string
  /** The control that belongs to the label. */
  children: ReactNode
}

export function SetupRow({ icon, label, children }: SetupRowProps) {
  return (
    <div className="setting-row setup__row">
      <span className="setting-row__label">
        {icon}
        {label}
      </span>
      {children}
    </div>
  )
}
