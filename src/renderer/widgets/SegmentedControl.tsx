/*
 * Shows the options as a Radix radio group, which brings the radio roles and the arrow keys. The
 * selection lives in the parent: a choice only calls `onChange`, and the highlight moves when the
 * new `value` comes back.
 */
import { RadioGroup } from 'radix-ui'
import { classNames } from './class-names'
import './SegmentedControl.css'

interface SegmentedControlProps<Value extends string> {
  value: Value
  /**
   * Values have to be unique: each is the React key and decides which option is highlighted.
   */
  options: { value: Value; label: string }[]
  onChange: (value: Value) => void
  ariaLabel: string
  className?: string
}

/** A few options side by side, one of which is selected. */
export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  ariaLabel,
  className,
}: SegmentedControlProps<Value>) {
  return (
    <RadioGroup.Root
      className={classNames('segmented-control', className)}
      value={value}
      onValueChange={next => onChange(next as Value)}
      aria-label={ariaLabel}
      orientation="horizontal"
    >
      {options.map(option => (
        <RadioGroup.Item
          key={option.value}
          value={option.value}
          className={classNames(
            'segmented-control__option',
            option.value === value && 'segmented-control__option--active',
          )}
        >
          {option.label}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}
