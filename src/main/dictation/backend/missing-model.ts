import { NOTICE_MS } from '../../base/notices'

/** Whether the back end refused a request because it has no language model. */
export const needsLanguageModel = (code: string | undefined) => code === 'polish_needs_language_model'

/** How long the notice about a failure stays visible. `undefined` means the usual time of its category. */
export const noticeMsOf = (code: string | undefined) =>
  needsLanguageModel(code) ? NOTICE_MS.modelMissing : undefined
