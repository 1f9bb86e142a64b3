import { expect, test } from 'vitest'
import { deriveDefaultInputCode } from './input-code'

test.each([
  ['你好世界', 'nhs'],
  ['银行账户', 'yhz'],
  ['重新开始', 'cxk'],
  ['重要通知', 'zyt'],
  ['Hello', 'hel'],
  ['A1 b2', 'a1b'],
  ['Ünïcode', 'uni'],
  ['上海 office', 'sho'],
  ['好的', null],
  ['OK!', null],
  [`a${' '.repeat(30)}bcdef`, null],
  ['  \n', null],
])('the text %j gets the input code %s', (text, code) => expect(deriveDefaultInputCode(text)).toBe(code))
