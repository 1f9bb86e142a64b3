import type { AppContext, InsertTargetState, SessionPlatform } from '#shared/dictation/records'
import { platformName } from '../../base/platform'
import type { RuntimeClient } from '../../runtime/client'

/** Describes the application that gets the text, for the back end. `null` when it isn't known. */
export function appContextFromTarget(
  target: Pick<InsertTargetState, 'bundleId' | 'processName'> | null,
  platform: SessionPlatform = platformName(),
): AppContext | null {
  if (!target) return null
  const name = target.processName.trim()
  const bundleId = target.bundleId.trim()
  const hasNoBundle = platform === 'windows' && (!bundleId || bundleId.startsWith('pid-'))
  const identifier = hasNoBundle ? name.toLowerCase() : bundleId
  return isKnown(identifier) && isKnown(name) ? { identifier, name, platform } : null
}

/** Describes the focused application, or `fallbackTarget` if the runtime program doesn't know it. */
export async function readAppContext(
  runtime: Pick<RuntimeClient, 'getActiveTarget'>,
  fallbackTarget: InsertTargetState | null,
): Promise<AppContext | null> {
  const target = await runtime.getActiveTarget().catch(() => null)
  return appContextFromTarget(target ?? fallbackTarget)
}

function isKnown(text: string): boolean {
  return !['', 'unknown', 'unknown app'].includes(text.toLowerCase())
}
