/** Tells where each icon came from, for whoever looks for a missing one. */
export function logIconStep(step: string, subject: string): void {
  if (process.env.NUV_ICON_DEBUG === '1') console.error(`[installed-apps] ${step}: ${subject}`)
}
