import { useEffect, useMemo } from 'react'
import { MAX_INFERENCE_TEXT_CHARACTERS } from '#shared/todo/limits'
import type {
  HelpDoCommand,
  HelpDoCommandResult,
  HelpDoConflict,
  HelpDoTodoChanges,
  LocalTodo,
} from '#shared/todo/records'
import { useI18n } from '../base/i18n'
import { useToast } from '../widgets/toasts'
import { composerStatus, type HelpDoPageStore } from './page-state'
import { type TodoApi, TodoLink } from './todo-link'

/** Translation keys of the messages for failed commands. */
export const HELP_DO_REASON_MESSAGES: Record<Extract<HelpDoCommandResult, { ok: false }>['reason'], string> =
  {
    offline: '暂时连不上网络。恢复连接后可以重试。',
    conflict: '这项待办有更新，请查看最新内容。',
    busy: '上一次创建还在进行，请稍后重试。',
    expired: '上次创建的结果已过期。请先查看已同步的待办，再决定是否重新创建。',
    failed: '操作未完成，请重试。',
  }

/** The actions of the to-do page. Their errors appear as toasts, those of `sync` in the sync badge. */
export interface TodoActions {
  sync(): void
  /** Makes to-dos from the sentence in the composer. */
  submit(): void
  update(todo: LocalTodo, changes: Partial<HelpDoTodoChanges>): void
  resolve(conflict: HelpDoConflict, choice: 'local' | 'remote'): void
  /** Runs a command, such as the deletion of a to-do. Resolves to true when it succeeded. */
  run(command: HelpDoCommand): Promise<boolean>
}

export function useTodoActions(api: TodoApi, email: string, store: HelpDoPageStore): TodoActions {
  const { t } = useI18n()
  const { show } = useToast()
  const link = useMemo(() => new TodoLink(api, email, store), [api, email, store])
  useEffect(() => link.attach(), [link])

  return useMemo(() => {
    const run = async (command: HelpDoCommand) => {
      const result = await link.run(command)
      if (result?.ok === false) show(t(HELP_DO_REASON_MESSAGES[result.reason]))
      return result
    }
    /** Runs one command at a time for each to-do: a second click on the same one does nothing. */
    const mutate = async (id: string, command: HelpDoCommand) => {
      if (!store.send({ type: 'begin_mutation', id })) return
      if (await run(command)) store.send({ type: 'end_mutation', id })
    }
    return {
      sync: link.sync,
      async submit() {
        const { composer } = store.read()
        if (composer.phase !== 'editing') return
        if (composerStatus(composer, MAX_INFERENCE_TEXT_CHARACTERS) !== 'ready') return
        store.send({ type: 'submit' })
        const result = await run({ kind: 'infer', text: composer.text.trim() })
        if (!result) return
        const count = result.ok ? (result.created ?? 0) : 0
        store.send({ type: count > 0 ? 'created' : 'retry' })
        if (count > 0) show(t('已添加 {{count}} 项待办', { count }))
        else if (result.ok) show(t('没找到待办，试试写一件要做的事。'))
      },
      update: (todo, changes) => void mutate(todo.id, { kind: 'update', ...seenCopyOf(todo), changes }),
      resolve: ({ local: { id, local_revision } }, choice) =>
        void mutate(id, { kind: 'resolve', id, local_revision, choice }),
      run: async command => (await run(command))?.ok === true,
    }
  }, [link, store, show, t])
}

/**
 * Identifies the copy that the user saw. The main process refuses a command for an older copy, so that nobody
 * changes a newer one unseen.
 */
export function seenCopyOf({ id, version, updated_at, local_revision }: LocalTodo) {
  return { id, version, updated_at, local_revision }
}
