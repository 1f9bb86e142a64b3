import { expect, test } from 'vitest'
import { parseBlockedExtensions } from './blocked-extensions'

test.each([
  ['EXE, .Dmg,, pkg ', ['.exe', '.dmg', '.pkg']],
  ['.exe，app、.sh', ['.exe', '.app', '.sh']],
  [' , ', []],
])('the file types %j are read as %j', (text, extensions) =>
  expect(parseBlockedExtensions(text)).toEqual(extensions),
)
