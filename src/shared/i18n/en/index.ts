import { account } from './account'
import { agent } from './agent'
import { attachments } from './attachments'
import { capsule } from './capsule'
import { common } from './common'
import { correction } from './correction'
import { dealer } from './dealer'
import { dev } from './dev'
import { dictation } from './dictation'
import { dictionary } from './dictionary'
import { errors } from './errors'
import { history } from './history'
import { hotkeys } from './hotkeys'
import { hud } from './hud'
import { languages } from './languages'
import { menus } from './menus'
import { noteEditor } from './note-editor'
import { notePage } from './note-page'
import { notes } from './notes'
import { onboarding } from './onboarding'
import { phoneMic } from './phone-mic'
import { phrases } from './phrases'
import { recordings } from './recordings'
import { runtime } from './runtime'
import { settings } from './settings'
import { shell } from './shell'
import { speech } from './speech'
import { statistics } from './statistics'
import { todo } from './todo'
import { updates } from './updates'

/**
 * One table for each feature, and `common` for the rest. No text is in two tables, even if several features
 * use it.
 */
export const UI_TEXT_TABLES: Record<string, Record<string, string>> = {
  account,
  agent,
  attachments,
  capsule,
  common,
  correction,
  dealer,
  dev,
  dictation,
  dictionary,
  errors,
  history,
  hotkeys,
  hud,
  languages,
  menus,
  noteEditor,
  notePage,
  notes,
  onboarding,
  phoneMic,
  phrases,
  recordings,
  runtime,
  settings,
  shell,
  speech,
  statistics,
  todo,
  updates,
}

/** English texts by their Chinese source. Sentences and names (of products, keys …) begin with a capital. */
export const UI_TEXT_EN: Record<string, string> = Object.assign({}, ...Object.values(UI_TEXT_TABLES))
