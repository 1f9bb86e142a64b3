import { deriveDefaultInputCode } from './input-code'

addEventListener('message', ({ data: texts }: MessageEvent<string[]>) =>
  postMessage(texts.map(deriveDefaultInputCode)),
)
