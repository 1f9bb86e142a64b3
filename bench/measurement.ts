export interface Measurement {
  name: string
  value: number
  unit: string
  aim: string
  met: boolean
}

/** The middle value. Unlike an average, it is hardly changed by a single slow run. */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
}

/** Calls functions in turns and returns the values of each: a busy machine then slows down all of them. */
export async function takeTurns<Value>(
  rounds: number,
  ...runs: (() => Promise<Value> | Value)[]
): Promise<Value[][]> {
  const values: Value[][] = runs.map(() => [])
  for (let round = 0; round < rounds; round++) {
    for (const [index, run] of runs.entries()) values[index]!.push(await run())
  }
  return values
}

/** Calls several functions in turns and returns the median of each. */
export async function compare(
  rounds: number,
  ...runs: (() => Promise<number> | number)[]
): Promise<number[]> {
  return (await takeTurns(rounds, ...runs)).map(median)
}

/** Wraps a synchronous function: the new one returns how many milliseconds it took. */
export function timed(run: () => unknown): () => number {
  return () => {
    const start = performance.now()
    run()
    return performance.now() - start
  }
}
