/*
 * Lists ready-made notices, each pairing a label with the kind, message and presentation of a
 * `HudNotice`. The `hud` samples are all errors and the `global-notice` ones all infos, while
 * `toast` has one of each.
 */
import type { HudNotice } from '#shared/dictation/records'

/**
 * Picked from the shared type, so a kind or presentation removed there fails type checking here.
 * `label` is added separately because it isn't part of the notice.
 */
type PresetNotice = Pick<HudNotice, 'kind' | 'message' | 'presentation'>

/** Sample notices for trying out how each `presentation` looks. */
export const HUD_NOTICE_PRESETS: (PresetNotice & { label: string })[] = [
  { label: 'AI 整理失败 · HUD 内', message: 'AI 整理失败', kind: 'error', presentation: 'hud' },
  {
    label: '保存笔记失败 · HUD 内',
    message: '保存到笔记失败，请重试',
    kind: 'error',
    presentation: 'hud',
  },
  { label: '保存原文失败 · HUD 内', message: '保存原文失败，请重试', kind: 'error', presentation: 'hud' },
  {
    label: 'AI 整理限流 · HUD 内',
    message: '整理太频繁，请稍后再试',
    kind: 'error',
    presentation: 'hud',
  },
  {
    label: 'AI 整理服务不可用 · HUD 内',
    message: 'AI 整理服务暂时不可用',
    kind: 'error',
    presentation: 'hud',
  },
  { label: '已保存到笔记 · 全局提示', message: '已保存到笔记', kind: 'info', presentation: 'global-notice' },
  {
    label: '翻译占位 · 全局提示',
    message: '翻译功能即将上线，已保存原文',
    kind: 'info',
    presentation: 'global-notice',
  },
  { label: '已复制到剪贴板 · 小浮条', message: '已复制到剪贴板', kind: 'info', presentation: 'toast' },
  { label: '未找到拖入目标 · 小浮条', message: '未找到拖入目标', kind: 'error', presentation: 'toast' },
]
