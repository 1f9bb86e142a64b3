import { Search, X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useI18n } from '../base/i18n'
import { IconButton } from './IconButton'
import './SearchField.css'

interface SearchFieldProps {
  query: string
  placeholder: string
  onChange: (query: string) => void
  /** The way down, from the search to what it has found. */
  onEnterList: () => void
}

export function SearchField({ query, placeholder, onChange, onEnterList }: SearchFieldProps) {
  const { t } = useI18n()
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown') return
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
        aria-label={placeholder}
        onChange={event => onChange(event.target.value)}
        onKeyDown={handleKey}
      />
      {query && (
        <IconButton label={t('清空搜索')} onClick={() => onChange('')}>
          <X />
        </IconButton>
      )}
    </div>
  )
}
