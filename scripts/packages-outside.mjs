/**
 * These have native parts, load files of their own by name, or are wanted only now and then. Every start loads all
 * others, which takes twice as long from the hundreds of files in `node_modules`.
 */
export const PACKAGES_OUTSIDE = [
  'better-sqlite3',
  'x11',
  'ws',
  'tar',
  'pngjs',
  'turndown',
  '@joplin/turndown-plugin-gfm',
  '@mixmark-io/domino',
  '@jellybrick/dbus-next',
  'sherpa-onnx-node',
  'llama-tokenizer-js',
  'dictionary-en',
]

/** The recogniser reads their models. */
export const PACKAGES_WITH_MODELS = ['@ricky0123/vad-web', '@usefulsensors/moonshine-js']
