import { z } from 'zod'
import { authStateSchema } from '../account/records'
import { capsuleStateSchema } from '../capsule/records'
import { dealerStateSchema } from '../dealer/records'
import {
  dictationSessionSchema,
  hudNoticeSchema,
  insertTargetStateSchema,
  retryablePolishSchema,
  transcriptionResultSchema,
  warmSessionSnapshotSchema,
} from '../dictation/records'
import { historyEntrySchema } from '../history/records'
import { folderEntrySchema, noteEntrySchema } from '../notes/records'
import { phoneMicStateSchema } from '../phone-mic/records'
import { nuvPersonaSchema, themePreferenceSchema, userSettingsSchema } from '../settings/schema'
import { speechModelsSchema } from '../speech-models/records'
import { updateInfoSchema } from '../updates/records'

export const resolvedUiLanguageSchema = z.enum(['zh', 'en'])
export type ResolvedUiLanguage = z.infer<typeof resolvedUiLanguageSchema>

export const uiLocaleStateSchema = z.object({
  systemLocale: z.string().default('en'),
  resolved: resolvedUiLanguageSchema.default('en'),
})
export type UiLocaleState = z.infer<typeof uiLocaleStateSchema>

export const demoModeStateSchema = z.object({
  active: z.boolean().default(false),
  locale: resolvedUiLanguageSchema.nullable().default(null),
  /** Grows at every change of demo mode, so that work begun under another revision can stop. */
  revision: z.int().nonnegative().default(0),
})
export type DemoModeState = z.infer<typeof demoModeStateSchema>

export const runtimeStatusSchema = z.object({
  healthy: z.boolean(),
  port: z.number().nullable(),
  mode: z.enum(['dev', 'prod']),
  version: z.string(),
  message: z.string().default(''),
})
export type RuntimeStatus = z.infer<typeof runtimeStatusSchema>

export const EMPTY_RUNTIME_STATUS: RuntimeStatus = {
  healthy: false,
  port: null,
  mode: 'dev',
  version: 'booting',
  message: 'Native runtime not started yet.',
}

export const permissionStateSchema = z.enum(['granted', 'denied', 'unknown'])
export type PermissionState = z.infer<typeof permissionStateSchema>

export const desktopQuestionSchema = z.enum(['add-shortcuts', 'remote-desktop', 'control-input'])
export type DesktopQuestion = z.infer<typeof desktopQuestionSchema>

export const permissionReportSchema = z.object({
  microphone: permissionStateSchema.default('unknown'),
  accessibility: permissionStateSchema.default('unknown'),
  /**
   * The desktop asks its user before a program may notice keys and type in other applications.
   * `requestAccessibility` makes the desktop ask.
   */
  isAskedByDesktop: z.boolean().optional(),
  /** The desktop's questions whether Nuvra may notice keys and type, in the order in which they come. */
  questions: z.array(desktopQuestionSchema).optional(),
  /**
   * The desktop reports hotkeys, but not other typing. So Shift looks as if it were pressed alone at each
   * capital letter.
   */
  hidesTyping: z.boolean().optional(),
  /** The user's input methods consume these hotkeys before Nuvra gets them. */
  hotkeysOfInputMethods: z.array(z.string()).optional(),
  /** Reasons why a hotkey doesn't work, shown with the hotkeys: for example, another program uses it. */
  notes: z.array(z.string()).default([]),
})
export type PermissionReport = z.infer<typeof permissionReportSchema>

export const audioDeviceSchema = z.object({
  id: z.string(),
  name: z.string(),
  isDefault: z.boolean().default(false),
})
export type AudioDevice = z.infer<typeof audioDeviceSchema>

const trashCountSchema = z.int().nonnegative().default(0)

/**
 * The state that the main window, the debug window, the HUD and the workspace of the parallel search show.
 */
export const appSnapshotSchema = z.object({
  demoMode: demoModeStateSchema.prefault({}),
  settings: userSettingsSchema,
  uiLocale: uiLocaleStateSchema.prefault({}),
  /** Past dictations, newest first. */
  history: z.array(historyEntrySchema),
  runtime: runtimeStatusSchema,
  permissions: permissionReportSchema,
  devices: z.array(audioDeviceSchema),
  activeSession: dictationSessionSchema.nullable(),
  target: insertTargetStateSchema.nullable(),
  lastResult: transcriptionResultSchema.nullable(),
  /** Text of the running dictation for the user: first the recognised words, then the polished text. */
  partialText: z.string().nullable().default(null),
  partialRawText: z.string().nullable().default(null),
  update: updateInfoSchema.prefault({}),
  auth: authStateSchema.prefault({}),
  /** All notes: pinned ones first, then by their last change, newest first. */
  notes: z.array(noteEntrySchema).default([]),
  folders: z.array(folderEntrySchema).default([]),
  // Always empty: pages request the items in the trash when they show it.
  deletedNotes: z.array(noteEntrySchema).default([]),
  deletedHistory: z.array(historyEntrySchema).default([]),
  trashCounts: z.object({ notes: trashCountSchema, history: trashCountSchema }).prefault({}),
  hudNotice: hudNoticeSchema.nullable().default(null),
  /** True for a moment after the capsule was refused because of a running dictation. */
  sessionRejected: z.boolean().default(false),
  capsule: capsuleStateSchema.prefault({}),
  dealer: dealerStateSchema.prefault({}),
  retryablePolish: retryablePolishSchema.nullable().default(null),
  warmSession: warmSessionSnapshotSchema.prefault({}),
  phoneMic: phoneMicStateSchema.prefault({}),
  /** `null` while the back end's speech models aren't known, if it needs none, or if no user is signed in. */
  speechModels: speechModelsSchema.nullable().default(null),
})
export type AppSnapshot = z.infer<typeof appSnapshotSchema>

export const capsuleWindowSnapshotSchema = z.object({
  uiLocale: uiLocaleStateSchema.prefault({}),
  notes: z.array(noteEntrySchema).default([]),
  capsule: capsuleStateSchema.prefault({}),
  /** The capsule is hidden, and its window is kept loaded for the next time. */
  parked: z.boolean().default(false),
  capsuleTransitionId: z.string().nullable().optional(),
  debugShowCapsuleTargetWarning: z.boolean().default(false),
  themePreference: themePreferenceSchema.optional(),
})
export type CapsuleWindowSnapshot = z.infer<typeof capsuleWindowSnapshotSchema>

export const agentWindowSnapshotSchema = z.object({
  uiLocale: uiLocaleStateSchema.prefault({}),
  conversationId: z.string().nullable().default(null),
  pinned: z.boolean().default(true),
  collapsed: z.boolean().default(false),
  themePreference: themePreferenceSchema.optional(),
  persona: nuvPersonaSchema.default('bear').catch('bear'),
  loggedIn: z.boolean().default(false),
  voiceHotkey: z.string().default(''),
})
export type AgentWindowSnapshot = z.infer<typeof agentWindowSnapshotSchema>
