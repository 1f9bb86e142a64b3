import { EntryField } from './EntryField'

interface NumberFieldProps {
  value: number
  min: number
  max: number
  onChange: (value: number) => void
  ariaLabel: string
}

/** A whole number. What lies outside its range becomes the nearest one inside. */
export function NumberField({ value, min, max, onChange, ariaLabel }: NumberFieldProps) {
  return (
    <EntryField
      type="number"
      className="setting-input--sm"
      aria-label={ariaLabel}
      min={min}
      max={max}
      value={String(value)}
      onEnter={text => onChange(Math.min(max, Math.max(min, Math.floor(Number(text)))))}
    />
  )
}
