/**
 * Gives the English for the question before records are deleted; a count of 3 gives “Delete 3
 * records?”
 */
export const history: Record<string, string> = {
  '删除 {{count}} 条记录？': 'Delete {{count}} records?',
}
