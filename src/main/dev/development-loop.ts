// What `npm run dev` needs of the application, which it starts anew after a change.

import type { AuthStore } from '../backend/auth-store'
import { getDesktop } from '../base/desktop'

/** A development build writes no tokens: the start script hands them to the next start. */
export function takeOverSignIn(store: Pick<AuthStore, 'write'>): void {
  const { NUV_DEV_SIGN_IN: signIn } = process.env
  // No program that is started from here is to have it.
  delete process.env.NUV_DEV_SIGN_IN
  if (signIn) void store.write(JSON.parse(signIn))
}

export async function handOverSignIn(store: Pick<AuthStore, 'read'>): Promise<void> {
  process.send?.({ signIn: JSON.stringify(await store.read()) })
}

/** The start script tells when it has built them. */
export function followPages(): void {
  process.on('message', () => {
    for (const window of getDesktop().windows.all()) window.page.reload()
  })
}
