import type { SpeechLanguage } from '../languages'

/** A speech model that can be downloaded, as the archive `NAME.tar.bz2`. */
export type PublishedModel = {
  name: string
  /** The languages for which this model is used. */
  languages: SpeechLanguage[]
  /** Size of the model's archive. */
  bytes: number
  sha256: string
}

/** If several models know a language, the best comes first. The model for English is part of the program. */
export const PUBLISHED_MODELS: PublishedModel[] = [
  {
    name: 'sherpa-onnx-moonshine-base-zh-quantized-2026-02-27',
    languages: ['zh'],
    bytes: 99_905_420,
    sha256: '6495d4240f66bcdd2bbbbfefaa687c463150d467854001270934e88940b733c1',
  },
  {
    name: 'sherpa-onnx-moonshine-base-ja-quantized-2026-02-27',
    languages: ['ja'],
    bytes: 104_162_109,
    sha256: 'c66eb87d229a52d43bbe3b7c52a1d23f6208c0fd7c2e81802ecbda83b192798a',
  },
  {
    name: 'sherpa-onnx-moonshine-tiny-ko-quantized-2026-02-27',
    languages: ['ko'],
    bytes: 49_153_415,
    sha256: 'd3b6c5390a7859c9ef20ff4f20b0766fcbad1dc06c0f509fe4840a3a302112dc',
  },
  {
    name: 'sherpa-onnx-moonshine-base-es-quantized-2026-02-27',
    languages: ['es'],
    bytes: 50_846_902,
    sha256: '850c3dcc5dfccc8b1feb10bb221b11d6039b6f5c626241729f46863771016383',
  },
  {
    name: 'sherpa-onnx-moonshine-base-ar-quantized-2026-02-27',
    languages: ['ar'],
    bytes: 119_143_068,
    sha256: '4d3f16fe354d8536d3323d3eaf4c12fafb1976b5dc0a12862ab25934da94285b',
  },
  {
    name: 'sherpa-onnx-moonshine-base-uk-quantized-2026-02-27',
    languages: ['uk'],
    bytes: 111_037_143,
    sha256: 'd8489b159afabf4cfb734002ae8a5361781ff8a381fa18d284d32d1eeb1c0376',
  },
  {
    name: 'sherpa-onnx-moonshine-base-vi-quantized-2026-02-27',
    languages: ['vi'],
    bytes: 106_719_129,
    sha256: '97b53f5fb75a2a9dd6327440a34f45fc06c927ed2fa7217e5ebe54058e269416',
  },
  {
    name: 'sherpa-onnx-sense-voice-zh-en-ja-ko-yue-int8-2024-07-17',
    languages: ['yue'],
    bytes: 163_002_883,
    sha256: '7d1efa2138a65b0b488df37f8b89e3d91a60676e416f515b952358d83dfd347e',
  },
  {
    name: 'sherpa-onnx-nemo-parakeet-tdt-0.6b-v3-int8',
    languages: ['pt', 'de', 'fr', 'it', 'el', 'nl', 'ru', 'pl', 'ro'],
    bytes: 487_211_443,
    sha256: '1495e91b59d7fc53ddca91f3431758ec99f8fa253fdb0e1e851be0f72b14b0f9',
  },
]
