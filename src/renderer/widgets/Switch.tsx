/*
 * Draws a checkbox that is announced as a switch. The parent owns the value: a click only reports
 * the new one. The hint of a surrounding `SettingRow` arrives through `ControlHint`; without one,
 * the description is left out.
 */
import { use } from 'react'
import { ControlHint } from './control-hint'
import './form.css'

interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  ariaLabel: string
  disabled?: boolean
}

/** Switches a setting on or off. The change takes effect immediately. */
export function Switch({ checked, onChange, ariaLabel, disabled }: SwitchProps) {
  return (
    <label className="toggle-pill">
      <input
        type="checkbox"
        role="switch"
        checked={checked}
        aria-checked={checked}
        aria-label={ariaLabel}
        aria-describedby={use(ControlHint)}
        disabled={disabled}
        onChange={event => onChange(event.target.checked)}
      />
    </label>
  )
}
