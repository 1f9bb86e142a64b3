import { expect, test } from 'vitest'
import { spellTerms } from './terms'

test.each([
  ['IPhone users like postgresql, not postgresqlite.', 'iPhone users like PostgreSQL, not postgresqlite.'],
  ['我们用postgresql吗？', '我们用PostgreSQL吗？'],
  ['C++ for ann smith and ann', 'C++ for Ann Smith and ANN'],
])('%j becomes %j', (text, spelled) =>
  expect(spellTerms(text, ['iPhone', 'ANN', 'PostgreSQL', 'Ann Smith', 'c++', 'C++'])).toBe(spelled),
)
