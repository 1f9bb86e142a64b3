// The application's part of `npm run dev`, which reloads its pages or restarts it after a change.

import type { AuthStore } from '../backend/auth-store'
import { getDesktop } from '../base/desktop'

/**
 * Restores the sign-in after a restart. A development build doesn't write tokens to the disk, so the start
 * script passes them on.
 */
export function takeOverSignIn(store: Pick<AuthStore, 'write'>): void {
  const { NUV_DEV_SIGN_IN: signIn } = process.env
  // Delete the tokens from the environment, which programs that the application starts inherit.
  delete process.env.NUV_DEV_SIGN_IN
  if (signIn) void store.write(JSON.parse(signIn))
}

export async function handOverSignIn(store: Pick<AuthStore, 'read'>): Promise<void> {
  process.send?.({ signIn: JSON.stringify(await store.read()) })
}

/** Reloads all pages when the start script has built them again. */
export function followPages(): void {
  process.on('message', () => {
    for (const window of getDesktop().windows.all()) window.page.reload()
  })
}
