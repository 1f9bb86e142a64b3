import { existsSync } from 'node:fs'
import path from 'node:path'

/** The files of a model of the Moonshine family. */
export type SpeechModel = { encoder: string; decoder: string; tokens: string }

/** Null when the folder holds none. */
export function modelIn(folder: string): SpeechModel | null {
  for (const ending of ['ort', 'onnx']) {
    const model = {
      encoder: path.join(folder, `encoder_model.${ending}`),
      decoder: path.join(folder, `decoder_model_merged.${ending}`),
      tokens: path.join(folder, 'tokens.txt'),
    }
    if (Object.values(model).every(existsSync)) return model
  }
  return null
}
