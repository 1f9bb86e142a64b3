// Settings that differ between builds of this application. A build replaces these defaults with values from a
// JSON record in the environment variable NUV_BUILD_SETTINGS.
import { PUBLISHED_MODELS } from './speech-models/published'

const defaults = {
  /** Version of the application. The build takes it from `package.json`. */
  version: '0.0.0',

  /** Address of the back end: accounts, speech and polishing. */
  apiOrigin: 'http://127.0.0.1:18080',
  /** Web site with terms, privacy, releases and changelog. When empty, the About tab has no links to it. */
  webOrigin: 'http://127.0.0.1:18080',
  updateOrigin: 'http://127.0.0.1:18080',
  /**
   * Public Ed25519 key of the maker, as Base64 of its DER form: only updates signed with it are installed.
   * Without a key the application only tells the user that there is a newer version.
   */
  updateKey: '',
  /** Speech models that can be downloaded. Their URLs begin with `speechModelAddress`. */
  speechModels: PUBLISHED_MODELS,
  speechModelAddress: 'https://github.com/k2-fsa/sherpa-onnx/releases/download/asr-models/',
  /** Origin of the page with the reCAPTCHA check. That needs HTTPS, which a local back end doesn't offer. */
  recaptchaOrigin: 'https://account.nuvra.example',
  /** Server that answers requests to `recaptchaOrigin` in its place; empty when that has a real host. */
  recaptchaBackend: 'http://127.0.0.1:18080',

  /** Where users download the phone application; empty when there is none. */
  iphoneAppUrl: '',

  exampleEmail: 'name@example.com',
  /**
   * Host of password reset links, shown to users who request one by mail. Empty when the service sends no
   * mails and opens these links in the browser by itself, as the local back end does.
   */
  resetLinkHost: '',
  /** Address for feedback by mail. When empty, the About tab doesn't offer any. */
  supportEmail: 'support@nuvra.example',
  makerName: 'Zorvik',
  makerHost: 'zorvik.example',
}

export type BuildSettings = typeof defaults

declare global {
  /** The settings of this build, set by the build script. */
  var NUV_BUILD_SETTINGS: Partial<BuildSettings> | undefined
}

export const buildSettings: BuildSettings = { ...defaults, ...globalThis.NUV_BUILD_SETTINGS }
