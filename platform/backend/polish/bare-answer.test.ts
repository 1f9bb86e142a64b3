import { expect, test } from 'vitest'
import { bareAnswer } from './bare-answer'

const said = 'we meet at three'
const text = 'We meet at three.'

test.each([
  [`Certainly! Here's the polished version: ${text}`],
  [`Here is the rewritten text:\n\n"${text}"\n\nLet me know if you'd like any changes!`],
  [`好的，以下是润色后的文本：\n\n「${text}」`],
  [`\`\`\`markdown\n${text}\n\`\`\``],
  [`<think>\nThey meet.\n</think>\n\n${text}`],
  [`They meet, so far.\n</think>\n${text}`],
  [`<text>\n${text}\n</text>`],
  [`“${text}”`],
  [`**Revised version:**\n\n${text}`],
  [`Here's a short poem about a meeting:\n\n${text}`],
])('everything that the model has put around the text is removed: %j', answer =>
  expect(bareAnswer(answer, said)).toBe(text),
)

test.each([
  ['"Yes," she said, "at three."', said],
  ['"Yes," she said.', 'she said yes'],
  ['"Quoted."', '"quoted"'],
  ['```js\nconst a = 1\n```', '```js\nlet a = 1\n```'],
  ['```\none\n```\nor\n```\ntwo\n```', said],
  ['Here is the new version: milk, oats.', 'um here is the new version milk oats'],
  ['Here is the text:\n- milk', '以下是文本：牛奶'],
  ['Here is the list of what we need:\n- milk', 'tell them what we need'],
  ['Translation: we have ten pages.', '翻译：我们有十页'],
  ['Okay, see you at three.\n\nBring the draft.', '好的，三点见。带上草稿'],
  ['Dear Ann,\n\nwe meet at three.\n\nLet me know if that suits you.', said],
  ['<think>stays</think>', '<think>stay</think>'],
])('everything that belongs to the text stays: %j', (answer, source) =>
  expect(bareAnswer(answer, source)).toBe(answer),
)
