import { existsSync } from 'node:fs'
import path from 'node:path'

/** The files of a speech model, named as the recognition library requires for its kind. */
export type SpeechModel = { tokens: string } & (
  | { moonshine: { encoder: string; mergedDecoder: string } }
  | { transducer: { encoder: string; decoder: string; joiner: string } }
  | { senseVoice: { model: string; language: string; useInverseTextNormalization: 1 } }
)

type FileOf = (name: string) => string

const moonshine = (ending: string) => (file: FileOf) => ({
  moonshine: {
    encoder: file(`encoder_model.${ending}`),
    mergedDecoder: file(`decoder_model_merged.${ending}`),
  },
})
const transducer = (file: FileOf) => ({
  transducer: {
    encoder: file('encoder.int8.onnx'),
    decoder: file('decoder.int8.onnx'),
    joiner: file('joiner.int8.onnx'),
  },
})
/** Model for several languages. Without `language`, it would guess the language of each sentence. */
const senseVoice = (file: FileOf, language: string) => ({
  senseVoice: { model: file('model.int8.onnx'), language, useInverseTextNormalization: 1 as const },
})

/**
 * Finds the speech model in a folder; `null` when there is none. The folder has the code of the language as
 * its name, unless the model is for several.
 */
export function modelIn(folder: string): SpeechModel | null {
  for (const kind of [moonshine('ort'), moonshine('onnx'), transducer, senseVoice]) {
    const files: string[] = []
    const file = (name: string) => {
      files.push(path.join(folder, name))
      return path.join(folder, name)
    }
    const model = { ...kind(file, path.basename(folder)), tokens: file('tokens.txt') }
    if (files.every(existsSync)) return model
  }
  return null
}
