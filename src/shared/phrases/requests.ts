import type { PhraseBatchCreateResult, PhraseImportResult, PhrasesSnapshot } from './records'
import type {
  PhraseBatchCreateRequest,
  PhraseCreateRequest,
  PhraseGroupRenameRequest,
  PhraseMoveRequest,
  PhraseReorderRequest,
  PhraseUpdateRequest,
} from './request-schemas'

type WithSnapshot<Result> = Result & { snapshot: PhrasesSnapshot }

export interface PhraseRequests {
  phrasesGetState(): PhrasesSnapshot
  phrasesSync(): PhrasesSnapshot
  phrasesCreate(request: PhraseCreateRequest): PhrasesSnapshot
  phrasesBatchCreate(request: PhraseBatchCreateRequest): WithSnapshot<PhraseBatchCreateResult>
  phrasesUpdate(request: PhraseUpdateRequest): PhrasesSnapshot
  phrasesDelete(ids: string[]): PhrasesSnapshot
  phrasesTogglePin(id: string): PhrasesSnapshot
  phrasesMoveToGroup(request: PhraseMoveRequest): PhrasesSnapshot
  phrasesReorder(request: PhraseReorderRequest): PhrasesSnapshot
  phrasesCreateGroup(name: string): WithSnapshot<{ id: string }>
  phrasesRenameGroup(request: PhraseGroupRenameRequest): PhrasesSnapshot
  phrasesDeleteGroup(id: string): PhrasesSnapshot
  phrasesReorderGroups(request: PhraseReorderRequest): PhrasesSnapshot
  phrasesImportSystem(groupId: string | null): WithSnapshot<PhraseImportResult>
}
