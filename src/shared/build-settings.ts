// What differs from one build of this application to another: a build takes other values from a JSON record in
// the environment variable NUV_BUILD_SETTINGS.
import { PUBLISHED_MODELS } from './speech-models/published'

const defaults = {
  /** The application's own, as `package.json` has it. */
  version: '0.0.0',

  /** Accounts, speech and polishing. */
  apiOrigin: 'http://127.0.0.1:18080',
  /** The product's web site: terms, privacy, releases and changelog. Without it nothing leads there. */
  webOrigin: 'http://127.0.0.1:18080',
  updateOrigin: 'http://127.0.0.1:18080',
  /**
   * The maker's Ed25519 key, as Base64 of its DER form: only packages that it signed are installed. Without it a
   * newer version is only named to the user.
   */
  updateKey: '',
  /** Speech models, and the address before their names. */
  speechModels: PUBLISHED_MODELS,
  speechModelAddress: 'https://github.com/k2-fsa/sherpa-onnx/releases/download/asr-models/',
  /** Where the page of the safety check lives. Its provider wants a secure address, which a local host has not. */
  recaptchaOrigin: 'https://account.nuvra.example',
  /** Who answers for the origin above when no host does; empty when it is reached like any other. */
  recaptchaBackend: 'http://127.0.0.1:18080',

  /** Where users get the phone application; empty where there is none. */
  iphoneAppUrl: '',

  exampleEmail: 'name@example.com',
  /**
   * Named to users who wait for the mail with their reset link. Empty where the service sends no mails and opens their
   * links in the browser by itself, as the local back end does.
   */
  resetLinkHost: '',
  /** Without it nobody is asked to write. */
  supportEmail: 'support@nuvra.example',
  makerName: 'Zorvik',
  makerHost: 'zorvik.example',
}

export type BuildSettings = typeof defaults

declare global {
  /** Replaced by the build. */
  var NUV_BUILD_SETTINGS: Partial<BuildSettings> | undefined
}

export const buildSettings: BuildSettings = { ...defaults, ...globalThis.NUV_BUILD_SETTINGS }
