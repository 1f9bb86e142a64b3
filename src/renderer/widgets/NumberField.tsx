import { EntryField } from './EntryField'

interface NumberFieldProps {
  value: number
  min: number
  max: number
  onChange: (value: number) => void
  ariaLabel: string
  /** The unit shown behind the number. */
  unit?: string
}

/** A field for a whole number. A number outside the range becomes the nearest one inside, an empty field changes nothing. */
export function NumberField({ value, min, max, onChange, ariaLabel, unit }: NumberFieldProps) {
  const enter = (text: string) => {
    const number = Math.floor(Number(text))
    if (text.trim() && Number.isFinite(number)) onChange(Math.min(max, Math.max(min, number)))
  }
  // Not `type="number"`: the mouse wheel would change the value while the user scrolls the page.
  return (
    <span className="number-field">
      <EntryField
        inputMode="numeric"
        className="setting-input--sm"
        aria-label={ariaLabel}
        value={String(value)}
        onEnter={enter}
      />
      {unit && <span className="number-field__unit">{unit}</span>}
    </span>
  )
}
