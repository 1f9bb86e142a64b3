/** The text that the developer tools polish by default. */
export const POLISH_SAMPLE_TEXT = '请把“发布计划延后两天”改成“发布计划提前一天”。'
