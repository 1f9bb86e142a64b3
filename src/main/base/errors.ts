import * as shared from '#shared/errors/classify'
import { mt } from './language'

/** Classifies a failure, with a message in the current interface language. */
export function classifyError(input: shared.ErrorClassificationInput): shared.ClassifiedError {
  return shared.classifyError(input, mt)
}

export function classifyWsClose(close: shared.WsClose): shared.ClassifiedError {
  return shared.classifyWsClose(close, mt)
}
