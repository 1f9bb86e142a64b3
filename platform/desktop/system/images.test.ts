import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import { images } from './images'

test('only a complete PNG counts as a picture', () => {
  const png = PNG.sync.write(new PNG({ width: 3, height: 2 }))
  const address = `data:image/png;base64,${png.toString('base64')}`
  const image = images.fromDataUrl(address)
  expect(image?.size).toEqual({ width: 3, height: 2 })
  expect(image?.toPng()).toEqual(Uint8Array.from(png))

  const half = `data:image/png;base64,${png.subarray(0, 50).toString('base64')}`
  for (const other of [
    '',
    'data:text/plain,hello',
    'data:image/png;base64,',
    'data:image/png;base64,aGVsbG8=',
    half,
  ])
    expect(images.fromDataUrl(other)).toBeNull()
})
