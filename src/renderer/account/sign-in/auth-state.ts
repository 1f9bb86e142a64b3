import type { UiTextParams } from '#shared/i18n/translate'

export type AuthStep = 'login' | 'register' | 'verify-email' | 'forgot-password'
export type AuthRequestName = 'login' | 'register' | 'resend-verification' | 'forgot-password'

/** A message that is translated when it is rendered: the language can change while it is shown. */
export interface AuthMessage {
  text: string
  params?: UiTextParams
}

export interface AuthViewState {
  step: AuthStep
  email: string
  password: string
  /** Whether the user has ticked the box that accepts the terms. */
  consent: boolean
  /** The running request. Answers to any earlier request are ignored. */
  request: { id: number; name: AuthRequestName } | null
  lastRequestId: number
  /** Whether the running request waits for the user to pass the safety check. */
  isInSafetyCheck: boolean
  error: AuthMessage | null
  /**
   * Failed attempts in a row to sign in, sign up or reset the password. The more there are, the longer the
   * user has to wait before the next one.
   */
  failures: number
  waitSeconds: number
  resendSeconds: number
}

type Inputs = Pick<AuthViewState, 'email' | 'password' | 'consent'>

export type AuthOutcome =
  | { kind: 'done'; changes?: Partial<AuthViewState> }
  | { kind: 'failed'; error: AuthMessage }
  /** The safety check gave no token. This doesn't count as a failed attempt. */
  | { kind: 'unchecked'; error: AuthMessage | null }

export type AuthAction =
  | { type: 'edit'; inputs: Partial<Inputs> }
  | { type: 'change-step'; step: AuthStep }
  | { type: 'refuse'; error: AuthMessage }
  | { type: 'begin'; name: AuthRequestName }
  | { type: 'safety-check'; id: number; isOpen: boolean }
  | { type: 'finish'; id: number; outcome: AuthOutcome }
  | { type: 'second-passed'; countdown: 'waitSeconds' | 'resendSeconds' }

export function initialAuthState(step: AuthStep, email: string): AuthViewState {
  return {
    step,
    email,
    password: '',
    consent: false,
    request: null,
    lastRequestId: 0,
    isInSafetyCheck: false,
    error: null,
    failures: 0,
    waitSeconds: 0,
    resendSeconds: 0,
  }
}

export function authReducer(state: AuthViewState, action: AuthAction): AuthViewState {
  switch (action.type) {
    case 'edit':
      return { ...state, ...action.inputs, error: null }
    case 'change-step':
      return { ...state, step: action.step, request: null, password: '', consent: false, error: null }
    case 'refuse':
      return { ...state, error: action.error }
    case 'begin': {
      if (state.request) return state
      const id = state.lastRequestId + 1
      const request = { id, name: action.name }
      return { ...state, request, lastRequestId: id, isInSafetyCheck: false, error: null }
    }
    case 'safety-check':
      return state.request?.id === action.id ? { ...state, isInSafetyCheck: action.isOpen } : state
    case 'finish':
      return state.request?.id === action.id ? finish(state, state.request.name, action.outcome) : state
    case 'second-passed':
      return { ...state, [action.countdown]: Math.max(0, state[action.countdown] - 1) }
  }
}

function finish(state: AuthViewState, name: AuthRequestName, outcome: AuthOutcome): AuthViewState {
  const ended = { ...state, request: null }
  const countsFailures = name !== 'resend-verification'
  if (outcome.kind === 'unchecked') return { ...ended, error: outcome.error }
  if (outcome.kind === 'done') {
    return { ...ended, ...(countsFailures && { failures: 0, waitSeconds: 0 }), ...outcome.changes }
  }
  const failures = state.failures + 1
  return {
    ...ended,
    error: outcome.error,
    ...(countsFailures && { failures, waitSeconds: waitAfterFailures(failures) }),
  }
}

function waitAfterFailures(failures: number): number {
  if (failures < 2) return 0
  if (failures === 2) return 3
  return failures < 5 ? 5 : 10
}

/** Matches an e-mail address: text before a single "@", and a dot inside the text behind it. */
export const AUTH_EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

const SHORTEST_PASSWORD = 8

/** Returns the reason why the inputs of the current step can't be sent, `null` when they can. */
export function inputProblem(state: AuthViewState): AuthMessage | null {
  const { step, password, consent, waitSeconds } = state
  if (waitSeconds > 0) return { text: '请等待 {{seconds}} 秒后重试', params: { seconds: waitSeconds } }
  const email = state.email.trim()
  if (!email) return { text: '请填写邮箱' }
  if (!AUTH_EMAIL_PATTERN.test(email)) return { text: '请输入有效的邮箱地址' }
  if (step === 'forgot-password') return null
  if (!password.trim()) return { text: '请填写密码' }
  if (step === 'login') return null
  if (password.length < SHORTEST_PASSWORD) return { text: '密码至少 8 个字符' }
  return consent ? null : { text: '请先阅读并同意服务条款和隐私政策' }
}
