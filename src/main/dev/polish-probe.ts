// Shows what the back end gets to know about the focused application, and how it polishes a text for that
// application.
import { setTimeout as delay } from 'node:timers/promises'
import {
  type PolishContextDebugBackendResult,
  type PolishContextDebugCheck,
  type PolishContextDebugProbe,
  polishContextDebugBackendRequestSchema,
  polishContextDebugProbeRequestSchema,
} from '#shared/dev/polish-probe'
import { POLISH_SAMPLE_TEXT } from '#shared/dev/polish-sample'
import { type AppContext, type InsertTargetState, sessionPlatformSchema } from '#shared/dictation/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { DEFAULT_PROFESSION } from '#shared/settings/vocabulary'
import type { AuthStore } from '../backend/auth-store'
import type { AuthorizedClient } from '../backend/authorized-client'
import { isDemoModeActive } from '../base/demo-state'
import { mt } from '../base/language'
import { platformName } from '../base/platform'
import { appContextFromTarget } from '../dictation/backend/app-context'
import { BackendPolishError } from '../dictation/backend/errors'
import { polishRequestBody, polishText } from '../dictation/backend/polish'
import type { RuntimeClient } from '../runtime/client'
import type { SettingsStore } from '../settings/settings-store'

export interface PolishProbeServices {
  runtime: Pick<RuntimeClient, 'getActiveTarget'>
  settings: Pick<SettingsStore, 'read'>
  signIn: Pick<AuthStore, 'read'>
  backend: Pick<AuthorizedClient, 'request'>
}

/** Reads the focused application and builds the polish request for it, without sending it. */
export async function probePolishContext(
  { runtime }: Pick<PolishProbeServices, 'runtime'>,
  request: unknown = {},
): Promise<PolishContextDebugProbe> {
  const { delayMs } = polishContextDebugProbeRequestSchema.parse(request)
  await delay(delayMs)
  let activeTarget: InsertTargetState | null = null
  let error: string | null = null
  try {
    activeTarget = await runtime.getActiveTarget()
  } catch (failure) {
    error = messageOf(failure)
  }
  const appContext = appContextFromTarget(activeTarget)
  const requestBody = polishRequestBody({
    text: POLISH_SAMPLE_TEXT,
    outputMode: 'correction',
    profession: DEFAULT_PROFESSION,
    appContext,
  })
  return {
    capturedAt: new Date().toISOString(),
    platform: platformName(),
    delayMs,
    activeTarget,
    appContext,
    requestBody,
    checks: buildPolishContextChecks(activeTarget, appContext, requestBody),
    error,
  }
}

/** Has the back end polish a text as if it were for the given application. */
export async function probePolishBackend(
  { settings, signIn, backend }: Omit<PolishProbeServices, 'runtime'>,
  request: unknown = {},
): Promise<PolishContextDebugBackendResult> {
  if (isDemoModeActive()) throw new Error(mt('演示模式下不可用'))
  const { appContext = null, ...wanted } = polishContextDebugBackendRequestSchema.parse(request)
  const { punctuationMode } = await settings.read().catch(() => DEFAULT_SETTINGS)
  const polish = { ...wanted, profession: DEFAULT_PROFESSION, appContext }
  const requestBody = polishRequestBody(polish)
  if (!(await signIn.read()).accessToken) {
    const error = { code: 'unauthorized', message: mt('请先登录'), httpStatus: 401 }
    return { ok: false, elapsedMs: 0, requestBody, text: null, error }
  }
  const startedAt = performance.now()
  const elapsed = () => Math.round(performance.now() - startedAt)
  try {
    const text = await polishText(backend, { ...polish, punctuationMode })
    return { ok: true, elapsedMs: elapsed(), requestBody, text, error: null }
  } catch (failure) {
    const { code, httpStatus } =
      failure instanceof BackendPolishError ? failure : { code: 'unknown', httpStatus: 0 }
    const error = { code, message: messageOf(failure), httpStatus }
    return { ok: false, elapsedMs: elapsed(), requestBody, text: null, error }
  }
}

export function buildPolishContextChecks(
  target: InsertTargetState | null,
  context: AppContext | null,
  requestBody: { app_context?: unknown },
): PolishContextDebugCheck[] {
  // Whether the identifier is a process id of Windows, which changes whenever the application starts.
  const isPassing = context?.platform === 'windows' && context.identifier.startsWith('pid-')
  const isSent = Boolean(requestBody.app_context)
  return [
    {
      id: 'active_target',
      label: '前台应用读取',
      ok: target !== null,
      detail: target ? `${target.processName} · ${target.bundleId}` : 'runtime 没有返回 active target',
    },
    {
      id: 'app_context',
      label: 'app_context 已生成',
      ok: context !== null,
      detail: context
        ? `${context.identifier} · ${context.name}`
        : 'identifier/name 为空或 unknown，按协议不会上送',
    },
    {
      id: 'stable_identifier',
      label: 'identifier 稳定性',
      ok: context !== null && !isPassing,
      detail: context ? `${context.platform} · ${context.identifier}` : '无 app_context',
    },
    {
      id: 'platform_enum',
      label: 'platform 合法',
      ok: sessionPlatformSchema.safeParse(context?.platform).success,
      detail: context?.platform ?? '无 app_context',
    },
    {
      id: 'request_body',
      label: '请求体包含上下文',
      ok: isSent,
      detail: isSent ? '已包含 app_context' : '未包含 app_context',
    },
  ]
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
