import { expect, test } from 'vitest'
import { singleFlight } from './single-flight'

function controlledRuns() {
  const runs: { finish(): void; fail(): void }[] = []
  const ask = singleFlight(
    () =>
      new Promise<number>((resolve, reject) => {
        const number = runs.length + 1
        runs.push({ finish: () => resolve(number), fail: () => reject(new Error(`run ${number}`)) })
      }),
  )
  return { runs, ask }
}

test('all calls during a run share the next run', async () => {
  const { runs, ask } = controlledRuns()
  const first = ask()
  const later = [ask(), ask(), ask()]
  runs[0]!.finish()
  expect(await first).toBe(1)
  expect(runs).toHaveLength(2)
  const last = ask()
  runs[1]!.finish()
  expect(await Promise.all(later)).toEqual([2, 2, 2])
  runs[2]!.finish()
  expect(await last).toBe(3)
})

test('a failed run rejects only the calls that share it', async () => {
  const { runs, ask } = controlledRuns()
  const first = ask()
  const second = ask()
  runs[0]!.fail()
  await expect(first).rejects.toThrow('run 1')
  runs[1]!.fail()
  await expect(second).rejects.toThrow('run 2')
  const third = ask()
  runs[2]!.finish()
  expect(await third).toBe(3)
})
