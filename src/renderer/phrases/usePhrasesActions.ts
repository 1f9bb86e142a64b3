/*
 * Carries out what the user does with phrases and groups: it sends requests to the desktop API,
 * puts the returned snapshots into the store and reports outcomes in toasts. Requests take one of
 * two paths. Those through `runOnce` are registered in the store, which refuses a second of the
 * same kind and drops late answers; the rest may overlap, and their snapshots are applied as they
 * arrive. Actions read the store when they are called, so they work on the current state and not
 * on that of the last render.
 */
import { useMemo } from 'react'
import type { Phrase, PhraseGroup, PhrasesSnapshot } from '#shared/phrases/records'
import type { PhraseBatchCreateRequest, PhraseCreateRequest } from '#shared/phrases/requests'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useToast } from '../widgets/toasts'
import { phraseErrorText } from './phrase-errors'
import { groupIdOf } from './phrase-filter'
import { movePhrase, placeOf } from './phrase-order'
import type { Operation, PhrasesPageStore } from './phrases-page-state'

const COPIED_FLASH_MS = 1500
const UNDO_MS = 5000

export type PhrasesActions = ReturnType<typeof usePhrasesActions>

/** Returns the actions for phrases and their groups. They show their errors as toasts. */
export function usePhrasesActions(store: PhrasesPageStore) {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()

  return useMemo(() => {
    let copiedTimer: ReturnType<typeof setTimeout>
    const take = (snapshot: PhrasesSnapshot) => void store.send({ type: 'snapshot_received', snapshot })

    const tellFailure = (error: unknown) => {
      console.error('[nuv-renderer] a request of the phrases failed', error)
      toast.show(t(phraseErrorText(error)))
    }

    /** Shows the snapshot that a request returns. Any number of such requests can run at the same time. */
    const showResult = async (request: Promise<PhrasesSnapshot>, done?: string) => {
      try {
        take(await request)
        if (done) toast.show(done)
      } catch (error) {
        tellFailure(error)
      }
    }

    /** Undoes a deletion. That was final on all computers, so a new phrase gets the old text and place. */
    const bringBack = async ({ text, shortcut, groupId, isPinned }: Phrase, place: number) => {
      // Must be read before the request: the new phrase is recognised by an id that isn't in this
      // set.
      const known = new Set(store.read().snapshot.phrases.map(({ id }) => id))
      const { phrases } = await api.phrasesCreate({ text, shortcut, groupId, isPinned })
      // Finds the new phrase by its text: another computer may have added phrases as well.
      const { id } = phrases.find(phrase => !known.has(phrase.id) && phrase.text === text)!
      // The new phrase is taken out and put back at its old place: with [n, a, b], where n is new,
      // and place 1, the order becomes [a, n, b]. A place beyond the end appends it.
      const orderedIds = phrases.filter(phrase => phrase.isPinned === isPinned).map(phrase => phrase.id)
      return api.phrasesReorder({
        id,
        orderedIds: orderedIds.filter(other => other !== id).toSpliced(place, 0, id),
      })
    }

    /**
     * Runs a request, unless one of the same kind is running. Its answer or error is ignored when the page no
     * longer waits for it.
     */
    async function runOnce<Answer>(
      operation: Operation,
      ask: () => Promise<Answer>,
      done: (answer: Answer) => void,
    ): Promise<void> {
      // Each symbol is unique even with the same description, so an old answer can't pass for that
      // of a newer request.
      const request = Symbol(operation)
      if (!store.send({ type: 'begin', operation, request })) return
      const end = (isDone: boolean) => store.send({ type: 'end', operation, request, isDone })
      try {
        const answer = await ask()
        // `end` comes first: it frees the operation, closes what belongs to it and tells whether
        // the page still waits. After `detach`, for example, a sync gets `false` here, and neither
        // its snapshot nor a toast appears.
        if (end(true)) done(answer)
      } catch (error) {
        // Ending with `false` leaves an open dialog open, so the user can try again.
        if (end(false)) tellFailure(error)
      }
    }

    const thenTell = (text: string) => (snapshot: PhrasesSnapshot) => {
      take(snapshot)
      toast.show(text)
    }

    return {
      sync: () =>
        runOnce(
          'sync',
          () => api.phrasesSync(),
          snapshot => {
            // A request that succeeds can still report a failed sync, so the message depends on
            // the state in the snapshot, which is taken over either way.
            const { state, errorMessage } = snapshot.sync
            const failure = errorMessage ? t('同步失败：{{msg}}', { msg: t(errorMessage) }) : t('同步失败')
            const outcomes = { error: failure, offline: t('当前离线，联网后自动同步') }
            thenTell(state === 'error' || state === 'offline' ? outcomes[state] : t('常用语已同步'))(snapshot)
          },
        ),

      async copy({ id, text }: Phrase) {
        try {
          await navigator.clipboard.writeText(text)
        } catch {
          return void toast.show(t('复制失败'))
        }
        store.send({ type: 'set_copied', id })
        // Without this, copying a phrase 1000 ms after another would let the first timer remove
        // the new mark after 500 ms instead of 1500.
        clearTimeout(copiedTimer)
        copiedTimer = setTimeout(() => store.send({ type: 'set_copied', id: null }), COPIED_FLASH_MS)
        toast.show(t('已复制'))
      },

      togglePin: ({ id }: Phrase) => showResult(api.phrasesTogglePin(id)),

      async remove(phrase: Phrase) {
        // Must be computed before the deletion, whose snapshot no longer holds the phrase;
        // `bringBack` needs the place.
        const place = placeOf(phrase, store.read().snapshot.phrases)
        try {
          take(await api.phrasesDelete([phrase.id]))
        } catch (error) {
          return tellFailure(error)
        }
        // Keeps a second click from creating the phrase twice.
        let isBack = false
        const undo = () => {
          toast.dismiss(toastId)
          if (!isBack) void showResult(bringBack(phrase, place))
          isBack = true
        }
        const toastId = toast.show(t('已删除常用语'), {
          autoDismissMs: UNDO_MS,
          action: { label: t('撤销'), onClick: undo },
        })
      },

      save(phrase: PhraseCreateRequest, editing: Phrase | null) {
        // If another computer has deleted the phrase meanwhile, a new one is created with the edited text.
        const stored = store.read().snapshot.phrases.find(({ id }) => id === editing?.id)
        return runOnce(
          'dialog',
          () => (stored ? api.phrasesUpdate({ id: stored.id, ...phrase }) : api.phrasesCreate(phrase)),
          thenTell(t(editing ? '已保存常用语' : '已添加常用语')),
        )
      },

      saveBatch: (batch: PhraseBatchCreateRequest) =>
        runOnce(
          'dialog',
          async () => {
            const answer = await api.phrasesBatchCreate(batch)
            // Throws if there are already as many phrases as allowed: the editor stays open with the text.
            if (answer.added === 0 && answer.skippedLimit > 0) throw new Error('phrases_limit_reached')
            // A batch that was added in part counts as done: with 3 added and 2 over the limit,
            // the editor closes and the toast names the 3.
            return answer
          },
          ({ snapshot, added, skippedLimit }) =>
            thenTell(
              skippedLimit > 0
                ? t('已添加 {{added}} 条常用语，已达上限', { added })
                : t('已添加 {{count}} 条常用语', { count: added }),
            )(snapshot),
        ),

      moveSelection(groupId: string | null) {
        // Copies the ids at the moment of the call. Without a selected phrase, the reducer refuses
        // `begin` and no request is sent.
        const ids = [...(store.read().selection ?? [])]
        return runOnce(
          'batchMove',
          () => api.phrasesMoveToGroup({ ids, groupId }),
          thenTell(t('已移动常用语')),
        )
      },

      submitConfirm() {
        const { dialog } = store.read()
        if (dialog?.phase === 'confirm_delete_group') {
          return runOnce('dialog', () => api.phrasesDeleteGroup(dialog.group.id), thenTell(t('已删除分组')))
        }
        // If no dialog is open, the reducer refuses `begin`, so the empty list isn't sent in that
        // case.
        const ids = dialog?.phase === 'confirm_delete_phrases' ? dialog.ids : []
        return runOnce(
          'dialog',
          () => api.phrasesDelete(ids),
          thenTell(t('已删除 {{count}} 条常用语', { count: ids.length })),
        )
      },

      saveGroupName() {
        const { groupComposer } = store.read()
        if (!groupComposer) return
        const { group } = groupComposer
        // A name of spaces alone becomes empty here; the reducer trims it too and refuses to
        // begin.
        const name = groupComposer.name.trim()
        if (group) return runOnce('groupName', () => api.phrasesRenameGroup({ id: group.id, name }), take)
        return runOnce(
          'groupName',
          () => api.phrasesCreateGroup(name),
          ({ id, snapshot }) => {
            // Taken over first, so that the filter selects a group which the state already knows.
            take(snapshot)
            store.send({ type: 'select_filter', filter: { kind: 'group', groupId: id } })
          },
        )
      },

      /** Moves a group up by -1, down by 1. */
      moveGroup({ id }: PhraseGroup, by: -1 | 1) {
        const orderedIds = store.read().snapshot.groups.map(group => group.id)
        const from = orderedIds.indexOf(id)
        // The position for the second `splice` counts without the moved group: in [A, B, C],
        // moving B by 1 leaves [A, C] and inserts at 2, giving [A, C, B].
        orderedIds.splice(from, 1)
        orderedIds.splice(from + by, 0, id)
        return showResult(api.phrasesReorderGroups({ id, orderedIds }))
      },

      async movePhrase(id: string, targetId: string) {
        const { snapshot } = store.read()
        const moved = movePhrase(snapshot.phrases, id, targetId)
        if (!moved) return void toast.show(t('置顶与普通常用语需在各自区域内排序'))
        // Shows the new order of the phrases at once, before the main process has answered.
        take({ ...snapshot, phrases: moved.phrases })
        // The order shown above is provisional. If saving it fails, the current state is fetched
        // to replace it.
        try {
          take(await api.phrasesReorder({ id, orderedIds: moved.orderedIds }))
        } catch (error) {
          tellFailure(error)
          await showResult(api.phrasesGetState())
        }
      },

      // Imports into the group whose filter is selected; `groupIdOf` gives `null` for the other
      // filters.
      importSystem: () =>
        runOnce(
          'systemImport',
          () => api.phrasesImportSystem(groupIdOf(store.read().filter)),
          ({ imported, skippedDuplicates: skipped, snapshot }) => {
            const some =
              skipped > 0
                ? t('已导入 {{imported}} 条文本替换，跳过 {{skipped}} 条重复项', { imported, skipped })
                : t('已导入 {{count}} 条文本替换', { count: imported })
            const none = t(skipped > 0 ? '系统文本替换已存在，无需重复导入' : '系统设置中没有找到文本替换')
            thenTell(imported > 0 ? some : none)(snapshot)
          },
        ),
    }
  }, [api, toast, t, store])
}
