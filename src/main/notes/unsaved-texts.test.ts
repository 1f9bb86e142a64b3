import { expect, test } from 'vitest'
import { NOTE_NOT_FOUND } from '#shared/notes/requests'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { UnsavedTexts } from './unsaved-texts'

test('the end of the session is held up until every text is saved or its note no longer exists', async () => {
  installFakeDesktop()
  const held: string[] = []
  const texts = new UnsavedTexts({
    holdSession(reason) {
      held.push(reason)
      return () => void held.pop()
    },
  })
  const store = (note: string, failure?: string) =>
    texts
      .follow(note, () => {
        if (failure) throw new Error(failure)
      })
      .catch(error => error.message)

  await store('first')
  expect(held).toEqual([])
  expect(await store('first', 'disk full')).toBe('disk full')
  await store('first', 'disk full')
  await store('second', 'disk full')
  await store('first')
  expect(held).toEqual([expect.any(String)])
  await store('second', NOTE_NOT_FOUND)
  expect(held).toEqual([])
})
