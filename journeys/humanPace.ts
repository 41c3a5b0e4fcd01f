// Makes tests tap as slowly as a person, who looks before the next tap. The app ignores a quick second tap if something
// new has appeared at that position since the first one.
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from '@playwright/test'

const TAP_INTERVAL_MS = 850
/**
 * Interval between two hasty taps. By then, the page has changed or a menu has closed, but the user hasn't read the new
 * content yet.
 */
export const QUICK_TAP_INTERVAL_MS = 350
const CHECK_INTERVAL_MS = 20
/** Distance in pixels. The app accepts quick taps that are further apart, because it assumes that they are intended. */
const NEARBY_PX = 80

type Point = readonly [x: number, y: number]

/** Returns a function that performs a tap. If the previous tap was recent and nearby, it waits first. */
export function createTapPacer(): (point: Point, tap: () => Promise<void>) => Promise<void> {
  let lastTap: { point: Point; at: number } | null = null
  return async (point, tap) => {
    const isNear = lastTap && Math.hypot(point[0] - lastTap.point[0], point[1] - lastTap.point[1]) < NEARBY_PX
    if (lastTap && isNear) await sleep(Math.max(0, lastTap.at + TAP_INTERVAL_MS - performance.now()))
    await tap()
    lastTap = { point, at: performance.now() }
  }
}

/** Scrolls the element into view, as Playwright does before every click, and returns its center. */
function scrollIntoViewAndGetCenter(element: Element): Point {
  // Unlike `scrollIntoView`, this method doesn't scroll if the element is already visible. TypeScript's DOM types don't
  // include it.
  ;(element as Element & { scrollIntoViewIfNeeded: () => void }).scrollIntoViewIfNeeded()
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

/**
 * Returns the center of a button once it has stopped moving. A button in a sheet that slides in isn't at its final
 * position yet.
 */
async function waitForStableCenter(button: Locator, timeout?: number): Promise<Point> {
  const getCenter = () => button.evaluate(scrollIntoViewAndGetCenter, undefined, { timeout })
  let center = await getCenter()
  for (;;) {
    await sleep(CHECK_INTERVAL_MS)
    const newCenter = await getCenter()
    if (Math.hypot(newCenter[0] - center[0], newCenter[1] - center[1]) < 1) return newCenter
    center = newCenter
  }
}

const tapPacers = new WeakMap<Page, ReturnType<typeof createTapPacer>>()

/** How long a person looks at a page that was opened from another site before tapping anything. */
const READING_MS = 1600

/** Measured from the first visible content, because a busy machine may take a while to render it. */
const msSinceFirstPaint = () => {
  const [first] = performance.getEntriesByName('first-contentful-paint')
  return first ? performance.now() - first.startTime : 0
}

interface SiteVisit {
  origin: string
  /** False if the app has only navigated to another of its own pages. */
  isNew: boolean
}

const siteVisits = new WeakMap<Page, SiteVisit>()

/**
 * Returns the site that the tab shows. The first call starts to observe the tab, so it must come before the app is
 * opened.
 */
export function observeSite(page: Page): SiteVisit {
  const current = siteVisits.get(page)
  if (current) return current
  const first = { origin: '', isNew: true }
  siteVisits.set(page, first)
  page.on('domcontentloaded', () => {
    const { origin } = new URL(page.url())
    const isSame = siteVisits.get(page)?.origin === origin
    siteVisits.set(page, { origin, isNew: !isSame })
  })
  return first
}

/**
 * Long-presses with the mouse. The page's own timer measures the time: a busy page could otherwise receive the release
 * before it has recognized the long press.
 */
async function longPress(page: Page, point: Point, ms: number): Promise<void> {
  await page.mouse.move(...point)
  await page.mouse.down()
  await page.evaluate(time => new Promise(done => setTimeout(done, time)), ms)
  await page.mouse.up()
}

/** Slows down `Locator.click` for all pages. Clicks at coordinates, such as `page.mouse.click`, are not delayed. */
export function slowDownClicks(page: Page): void {
  const locators: Pick<Locator, 'click'> = Object.getPrototypeOf(page.locator('body'))
  const { click } = locators
  if (click.name === 'clickInTime') return
  locators.click = async function clickInTime(this: Locator, options) {
    if (options?.trial) return click.call(this, options)
    const press = async () => {
      const { delay } = options ?? {}
      await click.call(this, { ...options, trial: delay !== undefined })
      if (delay !== undefined)
        await longPress(this.page(), await this.evaluate(scrollIntoViewAndGetCenter), delay)
    }
    const center = await waitForStableCenter(this, options?.timeout)
    const { isNew } = observeSite(this.page())
    if (isNew) await sleep(Math.max(0, READING_MS - (await this.page().evaluate(msSinceFirstPaint))))
    const tapPacer = tapPacers.get(this.page()) ?? createTapPacer()
    tapPacers.set(this.page(), tapPacer)
    await tapPacer(center, press)
  }
}
