import { expect, test } from 'vitest'
import { answerOfStandIn } from './stand-ins'

test('a request to an address that Node can’t parse is left to the browser', () => {
  const standIns = { 'https://site.test': 'http://127.0.0.1:1' }
  expect(answerOfStandIn('https:// site.test/frame', new Headers(), standIns)).toBeNull()
})
