const GONE = '这个文件已经不在了'
const PROBLEMS: Record<string, string> = {
  'not-found': GONE,
  'mismatched-session': GONE,
  'file-missing': GONE,
  'copy-failed': '无法保存到所选位置',
}

/** Why a file of a note was neither opened nor saved, as source text for `t`. Other reasons are the system's own words. */
export const attachmentProblemText = (reason: string) => PROBLEMS[reason] ?? '没有应用能打开这个文件'
