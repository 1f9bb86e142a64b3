import { parseArgs } from 'node:util'
import { APPLICATIONS } from '../test/support/applications'
import { countExactInsertions } from '../test/support/insertions'
import type { Measurement } from './measurement'

/**
 * Counts the dictated texts that arrive exactly and leave the clipboard as it was, in each application that
 * is installed: `npm run bench -- insertion --count=1000`.
 */
export async function measureInsertion(): Promise<Measurement[]> {
  const { values } = parseArgs({ options: { count: { type: 'string', default: '10' } }, strict: false })
  const count = Number(values.count)
  const measurements: Measurement[] = []
  for (const application of APPLICATIONS) {
    const exact = await countExactInsertions(application, count)
    if (exact === null) continue
    const name = `texts that arrived in ${application.name} and left the clipboard as it was`
    measurements.push({ name, value: exact, unit: `of ${count}`, aim: 'all', met: exact === count })
  }
  return measurements
}
