/**
 * Gives the English for failures of the native runtime, which users see as “the recording
 * service”. One key is itself English and maps to the same words, so that this message has an
 * entry like the Chinese ones. The detail of a refused request is inserted as it comes and is not
 * translated here.
 */
export const runtime: Record<string, string> = {
  '运行时请求失败 {{detail}}': 'The recording service refused a request: {{detail}}',
  'Native runtime not started yet.': 'Native runtime not started yet.',
  运行时标准输出管道不可用: 'The recording service could not be connected.',
  运行时不可用: 'The recording service is not available.',
  运行时尚未就绪: 'The recording service is not ready yet.',
}
