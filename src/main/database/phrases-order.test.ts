import { expect, test } from 'vitest'
import {
  arrange,
  clampSortOrder,
  newGroupSortOrder,
  newPhraseSortOrder,
  newPhraseSortOrders,
  rebalanceSortOrder,
} from './phrases-order'

const placed = (...orders: number[]) =>
  orders.map((sortOrder, index) => ({ id: 'abcdef'[index]!, sortOrder }))

test.each([
  ['between two others', placed(1024, 9, 2048), 'b', [{ id: 'b', sortOrder: 1536 }]],
  ['to the top', placed(9, 2048), 'a', [{ id: 'a', sortOrder: 1024 }]],
  ['to the bottom', placed(1024, 9), 'b', [{ id: 'b', sortOrder: 2048 }]],
  ['where no number is free', placed(1, 9, 1 + 1e-6), 'b', placed(1024, 2048, 3072)],
  ['behind the last place', placed(1e15, 9), 'b', placed(1024, 2048)],
  ['alone', placed(1), 'a', []],
  ['without being there', placed(1, 2), 'x', []],
])('the numbers to store after an item was moved %s', (_, items, movedId, written) => {
  expect(rebalanceSortOrder(items, movedId)).toEqual(written)
})

test('new groups go to the end, new phrases to the top', () => {
  expect(newGroupSortOrder([], 5000)).toBe(5000)
  expect(newGroupSortOrder(placed(9000, 10), 5000)).toBe(10024)
  expect(newPhraseSortOrder([], 5000)).toBe(-5000)
  expect(newPhraseSortOrder(placed(-9000, 10), 5000)).toBe(-10024)
  expect(newPhraseSortOrders(placed(0), 5000, 3)).toEqual([-7048, -6024, -5000])
})

test('items are arranged in the wanted order, each of them once, and the others follow', () => {
  const order = arrange(placed(1, 2, 3, 4), ['c', 'x', 'a', 'c']).map(item => item.id)
  expect(order).toEqual(['c', 'a', 'b', 'd'])
})

test.each([
  [Number.NaN, 0],
  [-0, 0],
  [2e15, 1e15],
  [-2e15, -1e15],
  [1.5, 1.5],
])('%d is stored as %d', (value, stored) => expect(clampSortOrder(value)).toBe(stored))
