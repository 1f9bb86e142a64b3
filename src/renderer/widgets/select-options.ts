/*
 * Turns the children of a select into data for a menu. One recursive walk fills two views:
 * `entries` keeps the groups for display, while `options` is flat, so that an option's `index` is
 * its position there even across groups.
 */
import { Children, isValidElement, type ReactNode } from 'react'

export interface SelectOption {
  kind: 'option'
  value: string
  label: string
  /** Index of this option in the flat list of all options. */
  index: number
}

export interface SelectOptionGroup {
  kind: 'group'
  label: string
  items: SelectOption[]
}

type SelectEntry = SelectOption | SelectOptionGroup

interface OptionProps {
  value?: string | number
  label?: string
  children?: ReactNode
}

/** Reads `<option>` and `<optgroup>` elements as the entries of a menu, and ignores all other elements. */
export function readSelectOptions(children: ReactNode): { entries: SelectEntry[]; options: SelectOption[] } {
  const options: SelectOption[] = []

  const read = (nodes: ReactNode): SelectEntry[] => {
    const entries: SelectEntry[] = []
    // `toArray` flattens nested arrays, such as the result of a `map`, but doesn't look into
    // fragments. Those are skipped like other elements.
    for (const node of Children.toArray(nodes)) {
      if (!isValidElement<OptionProps>(node)) continue
      const { value, label, children: content } = node.props
      if (node.type === 'option') {
        // Mixed content such as `{count} rows` arrives as several children, so they are joined
        // without a separator.
        const text = Children.toArray(content).join('')
        const option: SelectOption = {
          kind: 'option',
          value: String(value ?? ''),
          label: text,
          index: options.length,
        }
        options.push(option)
        entries.push(option)
      } else if (node.type === 'optgroup') {
        const items = read(content).filter(entry => entry.kind === 'option')
        // A group without options would leave a heading with nothing under it.
        if (items.length > 0) entries.push({ kind: 'group', label: label ?? '', items })
      }
    }
    return entries
  }

  return { entries: read(children), options }
}
