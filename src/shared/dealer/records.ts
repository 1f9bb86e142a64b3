import { z } from 'zod'
import { rectangleSchema } from '../geometry'
import { dealerSourceIdSchema } from '../settings/schema'

const countSchema = z.int().nonnegative()
const nullableRectangleSchema = rectangleSchema.nullable()

export const dealerPaneStatusSchema = z.enum(['idle', 'loading', 'ready', 'error'])
export type DealerPaneStatus = z.infer<typeof dealerPaneStatusSchema>

export const dealerPaneActionSchema = z.enum([
  'expand',
  'collapse',
  'open-external',
  'close',
  'go-back',
  'go-forward',
  'reload',
  'copy-url',
])
export type DealerPaneAction = z.infer<typeof dealerPaneActionSchema>

/** One outside site in the workspace. Bounds are in workspace coordinates unless they say otherwise. */
export const dealerPaneStateSchema = z.object({
  sourceId: dealerSourceIdSchema,
  title: z.string(),
  status: dealerPaneStatusSchema.default('idle'),
  lastError: z.string().nullable().default(null),
  debugUrl: z.string().nullable().default(null),
  debugEvent: z.string().nullable().default(null),
  isLoading: z.boolean().default(false),
  visible: z.boolean().default(true),
  canGoBack: z.boolean().default(false),
  canGoForward: z.boolean().default(false),
  frameBounds: rectangleSchema,
  headerBounds: rectangleSchema,
  contentBounds: rectangleSchema,
  /** Where the site's page is on the screen; `null` when the page no longer exists. */
  screenBounds: nullableRectangleSchema.default(null),
})
export type DealerPaneState = z.infer<typeof dealerPaneStateSchema>

const DEFAULT_STRESS_PREFIX = '压力测试'
const stressIntervalSchema = z.int().min(1000).max(60_000).default(5000)

export const dealerStressConfigSchema = z.object({
  intervalMs: stressIntervalSchema,
  queryPrefix: z.string().trim().min(1).max(120).default(DEFAULT_STRESS_PREFIX),
})
export type DealerStressConfig = z.infer<typeof dealerStressConfigSchema>

/** The developer test that reopens the workspace with a new query again and again. */
export const dealerStressStateSchema = z.object({
  enabled: z.boolean().default(false),
  running: z.boolean().default(false),
  iteration: countSchema.default(0),
  intervalMs: stressIntervalSchema,
  queryPrefix: z.string().default(DEFAULT_STRESS_PREFIX),
  lastQuery: z.string().default(''),
  lastStartedAt: z.string().nullable().default(null),
  lastCompletedAt: z.string().nullable().default(null),
  nextRunAt: z.string().nullable().default(null),
  lastError: z.string().nullable().default(null),
})
export type DealerStressState = z.infer<typeof dealerStressStateSchema>

export const dealerStateSchema = z.object({
  active: z.boolean().default(false),
  query: z.string().default(''),
  windowCount: z.number().default(0),
  expandedSourceId: dealerSourceIdSchema.nullable().default(null),
  activeSourceId: dealerSourceIdSchema.nullable().default(null),
  draggingSourceId: dealerSourceIdSchema.nullable().default(null),
  /** The dragged pane, until all panes have settled in their places. */
  liftedSourceId: dealerSourceIdSchema.nullable().default(null),
  /** Grows by one each time a dragged pane has settled. */
  settleHandoffToken: countSchema.default(0),
  bounds: nullableRectangleSchema.default(null),
  headerBounds: nullableRectangleSchema.default(null),
  contentBounds: nullableRectangleSchema.default(null),
  panes: z.array(dealerPaneStateSchema).default([]),
  stress: dealerStressStateSchema.prefault({}),
})
export type DealerState = z.infer<typeof dealerStateSchema>

/** Texts that single sites get in place of the common query. */
export const dealerQueryOverridesSchema = z.partialRecord(dealerSourceIdSchema, z.string().trim().min(1))
export type DealerQueryOverrides = z.infer<typeof dealerQueryOverridesSchema>

// Measurements of dragging panes.

export const dealerDragPerfSamplePhaseSchema = z.enum(['move', 'commit', 'settle'])
export type DealerDragPerfSamplePhase = z.infer<typeof dealerDragPerfSamplePhaseSchema>

/** Artificial load on the sites and the helper while drags are measured. */
export const dealerDragLoadProfileSchema = z.enum([
  'idle',
  'cpu-30',
  'cpu-60',
  'layout-thrash',
  'animation-heavy',
])
export type DealerDragLoadProfile = z.infer<typeof dealerDragLoadProfileSchema>

const windowWorkCounts = {
  nativePageBoundsWriteCount: countSchema.default(0),
  nativeRestackCount: countSchema.default(0),
  overlayBoundsWriteCount: countSchema.default(0),
  frozenPaneCount: countSchema.default(0),
}

export const dealerDragPerfSampleSchema = z.object({
  dragRunId: z.string(),
  sourceId: dealerSourceIdSchema,
  seq: countSchema,
  phase: dealerDragPerfSamplePhaseSchema,
  rendererSentAt: z.number(),
  helperReceivedAt: z.number(),
  applyStartedAt: z.number(),
  applyEndedAt: z.number(),
  applyDurationMs: z.number().nonnegative(),
  inputToApplyMs: z.number(),
  frameBounds: rectangleSchema,
  pageBoundsIntended: nullableRectangleSchema,
  pageBoundsAfter: nullableRectangleSchema,
  overlayBoundsIntended: nullableRectangleSchema,
  overlayBoundsAfter: nullableRectangleSchema,
  reordered: z.boolean(),
  ...windowWorkCounts,
})
export type DealerDragPerfSample = z.infer<typeof dealerDragPerfSampleSchema>

export const dealerDragPerfReportSchema = z.object({
  dragRunId: z.string().nullable(),
  sampleCount: countSchema,
  moveAppliedCount: countSchema,
  commitAppliedCount: countSchema,
  settleAppliedCount: countSchema,
  staleMoveDroppedCount: countSchema,
  staleMoveAppliedCount: countSchema,
  coalescedMoveCount: countSchema,
  reorderCount: countSchema,
  p50ApplyDurationMs: z.number().nonnegative(),
  p95ApplyDurationMs: z.number().nonnegative(),
  p99ApplyDurationMs: z.number().nonnegative(),
  p50InputToApplyMs: z.number(),
  p95InputToApplyMs: z.number(),
  p99InputToApplyMs: z.number(),
  finalCommitDriftPx: z.number().nonnegative(),
  maxPageOverlayDriftPx: z.number().nonnegative(),
  ...windowWorkCounts,
  passed: z.boolean(),
})
export type DealerDragPerfReport = z.infer<typeof dealerDragPerfReportSchema>
