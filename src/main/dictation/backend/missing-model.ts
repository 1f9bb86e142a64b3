import { NOTICE_MS } from '../../base/notices'

/** Only a language model could do what was asked, and the back end has none. */
export const needsLanguageModel = (code: string | undefined) => code === 'polish_needs_language_model'

/** Undefined for a failure that is read as quickly as others of its kind. */
export const noticeMsOf = (code: string | undefined) =>
  needsLanguageModel(code) ? NOTICE_MS.modelMissing : undefined
