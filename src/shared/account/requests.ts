/*
 * Declares the account requests as types only: what each one takes and what it answers. Expected
 * failures are part of the answer, so a caller checks `ok` before it reads any data.
 */
import type { StyleProfile, StyleProfileUpdate } from '../agent/records'
import type { AuthActionResult, DeviceInfo, RecaptchaTokenResult } from './records'

export interface RequestFailure {
  ok: false
  code: string
  /** Error message in the language of the interface, or the back end's own text. */
  message: string
}

/**
 * The data lies beside `ok`, not in a field of its own: getDevices answers { ok: true, devices:
 * [...] }. Without a type argument, success carries nothing more.
 */
export type AccountResult<Data = object> = ({ ok: true } & Data) | RequestFailure

export type RecaptchaAction = 'auth_register' | 'auth_resend_verification'

export interface AccountRequests {
  authRegister(request: { email: string; password: string; recaptchaToken?: string }): AuthActionResult
  authLogin(request: { email: string; password: string }): AuthActionResult
  /** Signs the user out. Does nothing when demo mode has changed since `demoRevision`. */
  authLogout(demoRevision?: number): void
  authResendVerification(request: {
    email: string
    recaptchaToken?: string
  }): AccountResult<{ status: string }>
  authForgotPassword(request: { email: string }): AccountResult<{ status: string }>
  authClearPending(): void
  /**
   * A failure has one of two shapes, with either `error` or `code` and `message`, so `ok` alone
   * doesn't tell which field to read.
   */
  requestRecaptchaToken(request: { action: RecaptchaAction }): RecaptchaTokenResult | RequestFailure

  updateProfile(request: { displayName?: string | null }): AccountResult
  getDevices(): AccountResult<{ devices: DeviceInfo[] }>
  logoutDevice(request: { deviceId: string }): AccountResult<{ deviceId: string }>
  getStyleProfile(): AccountResult<{ profile: StyleProfile }>
  putStyleProfile(update: StyleProfileUpdate): AccountResult<{ profile: StyleProfile }>
}
