// Developer tool that shows what a polish request for the focused application would contain, and sends a
// sample request.

import { z } from 'zod'
import { appContextSchema, insertTargetStateSchema, sessionPlatformSchema } from '../dictation/records'
import { POLISH_SAMPLE_TEXT } from './polish-sample'

const requestBodySchema = z.record(z.string(), z.unknown())

export const polishContextDebugProbeRequestSchema = z.object({
  /** Time for the user to switch to the application, before the tool looks at the focused one. */
  delayMs: z.int().min(0).max(10_000).default(3000),
})
export type PolishContextDebugProbeRequest = z.infer<typeof polishContextDebugProbeRequestSchema>

export const polishContextDebugCheckSchema = z.object({
  id: z.string(),
  label: z.string(),
  ok: z.boolean(),
  detail: z.string().default(''),
})
export type PolishContextDebugCheck = z.infer<typeof polishContextDebugCheckSchema>

export const polishContextDebugProbeSchema = z.object({
  capturedAt: z.string(),
  platform: sessionPlatformSchema,
  delayMs: z.int().nonnegative(),
  activeTarget: insertTargetStateSchema.nullable(),
  appContext: appContextSchema.nullable(),
  requestBody: requestBodySchema,
  checks: z.array(polishContextDebugCheckSchema),
  error: z.string().nullable().default(null),
})
export type PolishContextDebugProbe = z.infer<typeof polishContextDebugProbeSchema>

export const polishContextDebugBackendRequestSchema = z.object({
  text: z.string().trim().min(1).max(500).default(POLISH_SAMPLE_TEXT),
  outputMode: z.enum(['correction', 'structure']).default('correction'),
  appContext: appContextSchema.nullable().optional(),
})
export type PolishContextDebugBackendRequest = z.infer<typeof polishContextDebugBackendRequestSchema>

export const polishContextDebugBackendResultSchema = z.object({
  ok: z.boolean(),
  elapsedMs: z.int().nonnegative(),
  requestBody: requestBodySchema,
  text: z.string().nullable().default(null),
  error: z.object({ code: z.string(), message: z.string(), httpStatus: z.int() }).nullable().default(null),
})
export type PolishContextDebugBackendResult = z.infer<typeof polishContextDebugBackendResultSchema>
