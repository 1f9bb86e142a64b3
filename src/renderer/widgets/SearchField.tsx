import { Search, X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useI18n } from '../base/i18n'
import { IconButton } from './IconButton'
import './SearchField.css'

interface SearchFieldProps {
  query: string
  placeholder: string
  /** The field's name for screen readers. By default the placeholder. */
  label?: string
  clearLabel?: string
  onChange: (query: string) => void
  /** Called when the user presses the down arrow key, to move the focus to the results. */
  onEnterList: () => void
}

export function SearchField(props: SearchFieldProps) {
  const { query, placeholder, label = placeholder, clearLabel, onChange, onEnterList } = props
  const { t } = useI18n()
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' || event.nativeEvent.isComposing) return
    event.preventDefault()
    onEnterList()
  }
  return (
    <div className="search-field">
      <Search aria-hidden />
      <input
        type="search"
        value={query}
        placeholder={placeholder}
        aria-label={label}
        onChange={event => onChange(event.target.value)}
        onKeyDown={handleKey}
      />
      {query && (
        <IconButton label={clearLabel ?? t('清空搜索')} onClick={() => onChange('')}>
          <X />
        </IconButton>
      )}
    </div>
  )
}
