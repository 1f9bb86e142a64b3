import type { PersonalizationState } from './personalization'

interface SyncStatus {
  tone: 'muted' | 'error' | 'ok'
  /** Translation key of the line about loading and saving. */
  text: string
}

type PersonalRecordStates = Pick<
  PersonalizationState,
  'loadState' | 'saveState' | 'memoryLoadState' | 'memorySaveState'
>

/** One line about loading and saving the style profile and the memory. It says what matters most. */
export function personalizationSyncStatus(states: PersonalRecordStates): SyncStatus {
  const loads = [states.loadState, states.memoryLoadState]
  const saves = [states.saveState, states.memorySaveState]
  if (loads.includes('loading')) return { tone: 'muted', text: '正在同步...' }
  if (loads.includes('unauthenticated')) return { tone: 'muted', text: '登录后可同步个性化档案' }
  if (loads.includes('error')) return { tone: 'error', text: '加载失败' }
  if (saves.includes('dirty')) return { tone: 'muted', text: '等待保存' }
  if (saves.includes('saving')) return { tone: 'muted', text: '保存中...' }
  if (saves.includes('error')) return { tone: 'error', text: '保存失败' }
  if (saves.includes('saved')) return { tone: 'ok', text: '已保存' }
  return { tone: 'muted', text: '未变更' }
}
