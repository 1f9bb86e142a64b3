/** Logs how icons are loaded when `NUV_ICON_DEBUG=1` is set, to find out why one is missing. */
export function logIconStep(step: string, subject: string): void {
  if (process.env.NUV_ICON_DEBUG === '1') console.error(`[installed-apps] ${step}: ${subject}`)
}
