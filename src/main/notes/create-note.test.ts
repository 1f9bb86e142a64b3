import { expect, test } from 'vitest'
import { nextUntitledHeading } from './create-note'

test.each([
  [[], 'Untitled'],
  [['<h1>Untitled</h1><p></p>', '<h1>Untitled 2</h1>'], 'Untitled 1'],
  [['<h1>Untitled thoughts</h1>', '<p>x</p><h1>Untitled</h1>', '<h1>Untitled1</h1>'], 'Untitled'],
])('if there are notes that begin with %j, the heading of a new one is %j', (bodies, heading) =>
  expect(
    nextUntitledHeading(
      bodies.map(finalText => ({ finalText })),
      'Untitled',
    ),
  ).toBe(heading),
)
