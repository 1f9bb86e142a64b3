// Artificial load on the sites and the helper, to measure drags under it. The elements that cause it in the
// sites are invisible and take no clicks.
import type { DealerDragLoadProfile } from '#shared/dealer/records'
import type { DealerPaneGroup } from '../panes/pane-group'
import type { DealerWindowManager } from '../workspace/window-manager'

const APPLY_BUDGET_MS = { idle: 4, loaded: 8 }

/**
 * Applies the artificial load of a profile until another profile is chosen or the workspace closes. Even
 * after the workspace has closed, measured drags are judged by the profile's time limit for moves.
 */
export function setDragLoadProfile(manager: DealerWindowManager, profile: DealerDragLoadProfile): void {
  const { drag } = manager
  drag.endLoad()
  for (const group of manager.groups) run(group, END_LOAD)
  drag.perfCollector.p95ApplyBudgetMs = profile === 'idle' ? APPLY_BUDGET_MS.idle : APPLY_BUDGET_MS.loaded
  drag.loadProfile = profile
  if (profile === 'cpu-30') drag.helperLoad = keepBusy(0.3)
  if (profile === 'cpu-60') drag.helperLoad = keepBusy(0.6)
  for (const group of manager.groups) installLoadProfileInPage(manager, group)
}

/**
 * Starts the artificial load in a pane's page, if the chosen profile has one for pages. Each new document
 * needs that: the load ends with the old one.
 */
export function installLoadProfileInPage({ drag }: DealerWindowManager, group: DealerPaneGroup): void {
  if (drag.loadProfile === 'layout-thrash') run(group, LAYOUT_THRASH)
  if (drag.loadProfile === 'animation-heavy') run(group, ANIMATION_HEAVY)
}

function run({ pageView }: DealerPaneGroup, script: string): void {
  if (!pageView.page.isDestroyed()) pageView.page.run(script).catch(() => {})
}

const BUSY_PERIOD_MS = 10

function keepBusy(share: number): NodeJS.Timeout {
  return setInterval(() => {
    const end = performance.now() + share * BUSY_PERIOD_MS
    while (performance.now() < end);
  }, BUSY_PERIOD_MS)
}

const END_LOAD = 'window.__nuvDealerLoad?.end()'

/**
 * Builds the script that puts an artificial load on a page. The script fills an invisible `root` element by
 * `fill`, and runs `work` in every animation frame.
 */
const loadOfPage = (fill: string, work: string) => `(() => {
  if (window.__nuvDealerLoad) return
  const root = document.createElement('div')
  root.ariaHidden = 'true'
  const add = (text, style) => {
    const child = root.appendChild(document.createElement('div'))
    child.textContent = text
    child.style.cssText = style
    return child
  }
  ${fill}
  document.body.append(root)
  let frame = 0
  const drawFrame = tick => {
    ${work}
    frame = requestAnimationFrame(() => drawFrame(tick + 1))
  }
  window.__nuvDealerLoad = {
    end() {
      cancelAnimationFrame(frame)
      root.remove()
      delete window.__nuvDealerLoad
    },
  }
  drawFrame(1)
})()`

const LAYOUT_THRASH = loadOfPage(
  `root.style.cssText =
    'position: fixed; left: -9999px; top: -9999px; width: 480px; height: 480px; contain: none; pointer-events: none; opacity: 0.001'
  const children = Array.from({ length: 160 }, (_, index) =>
    add(index, 'display: inline-block; width: 24px; height: 18px; margin: 1px; padding: 1px; border: 1px solid black'))`,
  `children.forEach((child, index) => {
      child.style.width = 20 + ((tick + index) % 40) + 'px'
      child.style.transform = 'translateX(' + ((tick + index) % 9) + 'px)'
    })
    // Reading these sizes forces the page to compute its layout at once.
    root.offsetHeight + document.body.offsetWidth`,
)

const ANIMATION_HEAVY = loadOfPage(
  `root.style.cssText =
    'position: fixed; inset: 0; overflow: hidden; pointer-events: none; z-index: 2147483647; opacity: 0.001'
  for (let index = 0; index < 96; index++) {
    const child = add('', 'position: absolute; border-radius: 50%; background: rgb(139 90 43 / 50%); will-change: transform, opacity')
    child.style.left = ((index * 37) % 100) + '%'
    child.style.top = ((index * 19) % 100) + '%'
    child.style.width = 24 + (index % 9) + 'px'
    child.style.height = 24 + (index % 11) + 'px'
    child.animate(
      { transform: ['none', 'translate(32px, 18px) rotate(1turn) scale(1.08)'] },
      { duration: 420 + (index % 8) * 35, iterations: Infinity, direction: 'alternate' },
    )
  }`,
  `root.style.filter = 'hue-rotate(' + (tick % 360) + 'deg)'`,
)
