export interface Measurement {
  name: string
  value: number
  unit: string
  aim: string
  met: boolean
}

/** The value in the middle, which no single hiccup of the machine moves. */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
}

/** What several runs give, taken in turns, so that a busy machine slows down all of them. */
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

/** The medians of several runs. */
export async function compare(
  rounds: number,
  ...runs: (() => Promise<number> | number)[]
): Promise<number[]> {
  return (await takeTurns(rounds, ...runs)).map(median)
}

/** How long something takes that answers at once, in milliseconds. */
export function timed(run: () => unknown): () => number {
  return () => {
    const start = performance.now()
    run()
    return performance.now() - start
  }
}
