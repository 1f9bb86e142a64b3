/*
 * Checks which label each key selects, with fake timers so that a pause needs no real waiting.
 * Each case feeds its keys to a single `ListKeys`, starting at the first label, and passes the
 * latest place back in as the current one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ListKeys } from './list-keys'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const languages = ['English', 'Español', 'Français', 'Tiếng Việt', 'Türkçe', 'Traditional Chinese', 'ไทย']

/** The labels that these keys select, pressed in quick succession. An empty string stands for a pause. */
function placesAfter(keys: string[]): string[] {
  const list = new ListKeys()
  const places = [0]
  for (const key of keys) {
    // A second is longer than the 800 ms for which `ListKeys` remembers letters. After `t` and a
    // pause, `e` therefore begins a new search and finds English.
    if (key === '') vi.advanceTimersByTime(1000)
    else
      places.push(
        list.follow({ key, ctrlKey: false, metaKey: false, altKey: false }, languages, places.at(-1)!)!,
      )
  }
  return places.slice(1).map(place => languages[place]!)
}

test.each([
  [['f'], ['Français']],
  [
    ['t', 'u'],
    ['Tiếng Việt', 'Türkçe'],
  ],
  [
    ['t', 't', 't', 't'],
    ['Tiếng Việt', 'Türkçe', 'Traditional Chinese', 'Tiếng Việt'],
  ],
  [
    ['t', '', 'e'],
    ['Tiếng Việt', 'English'],
  ],
  [[...'tiếng v'], Array(7).fill('Tiếng Việt')],
  [['x'], ['English']],
  [
    ['End', 'ArrowDown', 'ArrowUp', 'Home', 'ArrowUp'],
    ['ไทย', 'ไทย', 'Traditional Chinese', 'English', 'English'],
  ],
])('the keys %j select %j', (keys, places) => expect(placesAfter(keys)).toEqual(places))
