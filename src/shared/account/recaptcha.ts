// The reCAPTCHA check runs on a page of the service, in a window of its own.
import type { RecaptchaAction } from './requests'

export const RECAPTCHA_ACTIONS: readonly RecaptchaAction[] = ['auth_register', 'auth_resend_verification']
export const RECAPTCHA_SOURCE = 'zorvik-recaptcha'
