// Matches the error messages of model servers that a request is longer than their model can read. They have
// no HTTP status of their own, and each server words them in its own way.
const FULL_CONTEXT = new RegExp(
  [
    'context[ _-]?(length|size|window|limit)',
    '(prompt|input) length',
    'reduce the length',
    '(request|entity|payload|content) too large',
    '(prompt|input|request|tokens?)\\b.*\\b(too long|exceed|must be <=)',
    '(输入|上下文|对话).*(超长|过长|超过|超出)',
  ].join('|'),
  'i',
)

export const isContextLengthError = (complaint: string): boolean => FULL_CONTEXT.test(complaint)
