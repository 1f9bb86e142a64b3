/*
 * Asks for a folder name in a dialog whose content outlives its closing. The outer component
 * remembers the last open dialog state and gives each new one a fresh key; the inner component
 * holds the typed text and the busy flag. Submitting waits for the caller's promise and then
 * closes the dialog.
 */
import { type FormEvent, useId, useRef, useState } from 'react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { Dialog } from '../../widgets/Dialog'
import type { FolderDialogState } from '../page-state'
import '../../widgets/form.css'

interface FolderNameDialogProps {
  dialog: FolderDialogState
  /** Resolves when the folder has got its name, or has failed to. */
  onSubmit: (name: string) => Promise<void>
  onClose: () => void
}

/** Dialog for the name of a new folder, or the new name of an existing one. */
export function FolderNameDialog({ dialog, ...rest }: FolderNameDialogProps) {
  // The dialog keeps its content while it fades out, and starts with new content when it opens again.
  const [shown, setShown] = useState({ dialog, count: 0 })
  const isOpen = dialog.phase !== 'closed'
  // Setting state during rendering makes React render again at once. The identity test then finds
  // both equal, which ends the loop, so `dialog` must keep its identity while it is open.
  if (isOpen && dialog !== shown.dialog) setShown({ dialog, count: shown.count + 1 })
  if (shown.dialog.phase === 'closed') return null
  const oldName = shown.dialog.phase === 'rename' ? shown.dialog.folder.name : null
  // A changed key mounts a new `NameDialog`, which discards the text typed before.
  return <NameDialog key={shown.count} isOpen={isOpen} oldName={oldName} {...rest} />
}

interface NameDialogProps extends Omit<FolderNameDialogProps, 'dialog'> {
  isOpen: boolean
  oldName: string | null
}

function NameDialog({ isOpen, oldName, onSubmit, onClose }: NameDialogProps) {
  const { t } = useI18n()
  const [name, setName] = useState(oldName ?? '')
  const [isBusy, setBusy] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const formId = useId()
  // Tests for `null` rather than for an empty string, so only a missing old name means a new
  // folder.
  const isNew = oldName === null

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    // Blanks alone are ignored, and "  Work " is submitted as "Work".
    if (isBusy || !name.trim()) return
    setBusy(true)
    await onSubmit(name.trim())
    setBusy(false)
    onClose()
  }

  // While busy, the dialog gets no close handler and Cancel is disabled, so it stays open until
  // `onSubmit` settles. The submit button is outside the form and reaches it through `formId`.
  return (
    <Dialog
      isOpen={isOpen}
      title={t(isNew ? '新建文件夹' : '重命名文件夹')}
      onClose={isBusy ? undefined : onClose}
      initialFocus={field}
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            {t('取消')}
          </Button>
          <Button type="submit" form={formId} variant="primary" disabled={isBusy || !name.trim()}>
            {isBusy ? t('处理中…') : t(isNew ? '创建' : '重命名')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <input
          ref={field}
          className="setting-input setting-input--full"
          value={name}
          placeholder={t('输入文件夹名称')}
          aria-label={t('输入文件夹名称')}
          onChange={event => setName(event.target.value)}
          onFocus={event => event.target.select()}
        />
      </form>
    </Dialog>
  )
}
