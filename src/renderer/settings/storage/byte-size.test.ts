/*
 * Checks byte sizes around the unit limits, such as 1023 staying in bytes.
 */
import { expect, test } from 'vitest'
import { formatByteSize } from './byte-size'

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [5 * 1024 ** 2, '5.0 MB'],
  [2.25 * 1024 ** 3, '2.25 GB'],
])('%d bytes are %s', (bytes, text) => expect(formatByteSize(bytes)).toBe(text))
