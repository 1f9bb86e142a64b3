import { type FormEvent, useRef } from 'react'
import { MAX_GROUP_NAME_CHARS } from '#shared/phrases/records'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { useBorrowedFocus } from '../../widgets/useBorrowedFocus'
import type { GroupComposer, PhrasesPageStore } from '../phrases-page-state'
import type { PhrasesActions } from '../usePhrasesActions'
import '../../widgets/form.css'

interface GroupBarProps {
  groupComposer: GroupComposer
  isSaving: boolean
  store: PhrasesPageStore
  actions: Pick<PhrasesActions, 'saveGroupName'>
}

/** The bar in which the user names a new group or renames an existing one. */
export function GroupBar({ groupComposer: { name }, isSaving, store, actions }: GroupBarProps) {
  const { t } = useI18n()
  const field = useRef<HTMLInputElement>(null)
  useBorrowedFocus(field)
  const cancel = () => store.send({ type: 'cancel_group_composer' })
  const save = (event: FormEvent) => {
    event.preventDefault()
    void actions.saveGroupName()
  }
  return (
    <form className="phrases-group-bar" onSubmit={save}>
      <input
        ref={field}
        className="setting-input"
        value={name}
        maxLength={MAX_GROUP_NAME_CHARS}
        placeholder={t('输入分组名称')}
        aria-label={t('输入分组名称')}
        disabled={isSaving}
        onFocus={event => event.target.select()}
        onChange={event => store.send({ type: 'group_composer_input', name: event.target.value })}
        onKeyDown={event => event.key === 'Escape' && !event.nativeEvent.isComposing && cancel()}
      />
      <Button disabled={isSaving} onClick={cancel}>
        {t('取消')}
      </Button>
      <Button type="submit" variant="primary" disabled={isSaving || !name.trim()}>
        {t(isSaving ? '保存中…' : '保存')}
      </Button>
    </form>
  )
}
