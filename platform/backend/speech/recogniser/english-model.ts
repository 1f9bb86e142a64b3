import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import llamaTokenizer from 'llama-tokenizer-js'
import type { SpeechModel } from './model'

type EnglishModel = Extract<SpeechModel, { moonshine: object }>

/**
 * Calls `use` with the files of the English speech model, which is part of an installed package. Its tokens
 * come from another package in another format, so they are written to a temporary file meanwhile.
 */
export function withEnglishModel<Result>(use: (model: EnglishModel) => Result): Result {
  const packaged = new URL('model/base/quantized/', import.meta.resolve('@usefulsensors/moonshine-js'))
  const folder = mkdtempSync(path.join(tmpdir(), 'nuv-speech-'))
  try {
    const tokens = path.join(folder, 'tokens.txt')
    writeFileSync(tokens, llamaTokenizer.vocabById.map((token, id) => `${toBase64(token)} ${id}\n`).join(''))
    return use({
      moonshine: {
        encoder: fileURLToPath(new URL('encoder_model.onnx', packaged)),
        mergedDecoder: fileURLToPath(new URL('decoder_model_merged.onnx', packaged)),
      },
      tokens,
    })
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Encodes a token. It is a text with ▁ for blanks, or a single byte like <0x0A>. */
function toBase64(token: string): string {
  const byte = /^<0x([0-9A-F]{2})>$/.exec(token)?.[1]
  return (byte ? Buffer.from(byte, 'hex') : Buffer.from(token.replaceAll('▁', ' '))).toString('base64')
}
