import { connectToBrowser } from '../platform/virtual-desktop/application'
import { waitUntil } from '../platform/virtual-desktop/wait-until'

/**
 * Returns when the browser opened its first page, which is invisible, when the page of the main window began
 * to load, and when that page had loaded its code. The times are read after the start, so that reading them
 * doesn't slow it down.
 */
export async function readMilestones(profile: string): Promise<[number, number, number]> {
  const browser = await connectToBrowser(profile)
  const pages = await waitUntil('the browser’s pages answer', async () =>
    Promise.all(
      (await browser.pages()).map(page =>
        page.evaluate(() => {
          const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
          const began = performance.timeOrigin
          return { host: location.host, began, hadCode: began + navigation!.domContentLoadedEventStart }
        }),
      ),
    ),
  )
  await browser.disconnect()
  const [first, ...later] = pages.toSorted((a, b) => a.began - b.began)
  const main = later.find(({ host }) => host === 'nuv.localhost')!
  const here = (time: number) => time - performance.timeOrigin
  return [here(first!.began), here(main.began), here(main.hadCode)]
}
