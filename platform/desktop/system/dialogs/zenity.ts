import { homedir } from 'node:os'
import type { FileFilter } from '../../contract'
import { answerButtons, type DialogProgram, messageText } from './program'

const SINGLE_BUTTON = { none: 'info', info: 'info', question: 'info', warning: 'warning', error: 'error' }

/** The dialogs of GTK desktops, shown by the program `zenity`. */
export const zenity: DialogProgram = {
  command: 'zenity',

  open: ({ title, filters = [], multiple, folder }) => [
    '--file-selection',
    ...titled(title),
    // To choose a folder, start in the user's home: zenity would show recent files, but no folders.
    ...(folder ? ['--directory', `--filename=${homedir()}/`] : []),
    ...(multiple ? ['--multiple', '--separator=\n'] : []),
    ...filters.map(toFilter),
  ],

  save: ({ title, defaultPath, filters = [] }) => [
    '--file-selection',
    '--save',
    '--confirm-overwrite',
    ...titled(title),
    ...(defaultPath ? [`--filename=${defaultPath}`] : []),
    ...filters.map(toFilter),
  ],

  message(options) {
    const { buttons, type = 'none', title, defaultId } = options
    const { yes, no, others } = answerButtons(options)
    const text = messageText(options)
    const look = [`--text=${text}`, '--no-markup', ...widthFor(text), ...titled(title)]
    if (buttons.length === 1) return [`--${SINGLE_BUTTON[type]}`, `--ok-label=${buttons[0]}`, ...look]
    return [
      '--question',
      `--ok-label=${buttons[yes]}`,
      `--cancel-label=${buttons[no]}`,
      ...others.map(index => `--extra-button=${buttons[index]}`),
      ...(defaultId === no ? ['--default-cancel'] : []),
      ...(type === 'warning' || type === 'error' ? [`--icon-name=dialog-${type}`] : []),
      ...look,
    ]
  },

  prompt: ({ title, message, text = '' }) => [
    '--entry',
    `--text=${escapePromptText(message)}`,
    `--entry-text=${text}`,
    '--width=400',
    ...titled(title),
  ],

  readButton(options, { code, output }) {
    const { yes, no } = answerButtons(options)
    if (code === 0) return yes
    return output ? options.buttons.indexOf(output) : no
  },

  attach: window => ['--modal', `--attach=${window}`],
}

const LONGEST_SHORT_LINE = 40

/** Widens dialogs of short texts, which zenity 3 makes tiny. Long texts get no width, so that they wrap. */
const widthFor = (text: string) =>
  text.split('\n').every(line => line.length <= LONGEST_SHORT_LINE) ? ['--width=400'] : []

/** Escapes the characters that have a special meaning in the text of zenity's prompts. */
const escapePromptText = (text: string) => text.replaceAll('\\', '\\\\').replaceAll('_', '__')

function titled(title: string | undefined): string[] {
  return title ? [`--title=${title}`] : []
}

/**
 * Converts a file filter to an option of zenity. The patterns are case-sensitive there, but have to match
 * "photo.JPG", too.
 */
function toFilter({ name, extensions }: FileFilter): string {
  const patterns = extensions.map(extension =>
    extension === '*'
      ? '*'
      : `*.${extension.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`,
  )
  return `--file-filter=${name} | ${patterns.join(' ')}`
}
