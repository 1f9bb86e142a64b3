import { Tabs } from 'radix-ui'
import { classNames } from './class-names'
import './SegmentedControl.css'

interface SegmentedTabsProps<Value extends string> {
  selected: Value
  tabs: { value: Value; label: string }[]
  ariaLabel: string
  /** Called on every click on a tab, even if the tab is already selected. */
  onPress?: (value: Value) => void
}

/** The tabs of a `Tabs.Root`, styled like a segmented control. */
export function SegmentedTabs<Value extends string>(props: SegmentedTabsProps<Value>) {
  const { selected, tabs, ariaLabel, onPress } = props
  return (
    <Tabs.List className="segmented-control" aria-label={ariaLabel}>
      {tabs.map(({ value, label }) => (
        <Tabs.Trigger
          key={value}
          value={value}
          type="button"
          className={classNames(
            'segmented-control__option',
            value === selected && 'segmented-control__option--active',
          )}
          onClick={() => onPress?.(value)}
        >
          {label}
        </Tabs.Trigger>
      ))}
    </Tabs.List>
  )
}
