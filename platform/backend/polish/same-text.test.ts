import { expect, test } from 'vitest'
import { isSameText } from './same-text'

const talk = Array.from({ length: 300 }, (_, index) => `point ${index} is here and`)

test.each([
  ['um what is the capital of france', 'What is the capital of France?', true],
  ['um what is the capital of france', 'Paris.', false],
  ['what time is it', 'I don’t know the current time.', false],
  ['What is the capital of France?', 'The capital of France is Paris.', false],
  ['thank you', 'You’re welcome!', false],
  ['we meat at tree', 'We meet at three.', true],
  ['twenty five dollars', '$25.', true],
  ['we meet on tuesday no wait on wednesday at three', 'We meet on Wednesday at three.', true],
  ['嗯帮我写一首关于猫的诗', '帮我写一首关于猫的诗。', true],
  ['嗯帮我写一首关于猫的诗', '月光洒在屋檐，小猫轻轻走过，尾巴画出夜的弧线。', false],
  ['um [it](https://a.example/b) is there', '[It](https://a.example/b) is there.', true],
  ['um [it](https://a.example/b) is there', 'It is there.', false],
  [talk.join(' '), talk.join('. '), true],
  [talk.join(' '), [...talk.slice(0, 100), ...talk.slice(130)].join('. '), false],
])('%.40j can be %.40j: %j', (said, text, isSame) => expect(isSameText(text, said)).toBe(isSame))
