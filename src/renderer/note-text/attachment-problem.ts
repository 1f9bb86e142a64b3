const GONE = '这个文件已经不在了'
const PROBLEMS: Record<string, string> = {
  'not-found': GONE,
  'mismatched-session': GONE,
  'file-missing': GONE,
  'copy-failed': '无法保存到所选位置',
}

/**
 * Translation key for the reason why a file of a note could not be opened or saved. A reason that the table
 * lacks is a message of the system: no application can open the file.
 */
export const attachmentProblemText = (reason: string) => PROBLEMS[reason] ?? '没有应用能打开这个文件'
