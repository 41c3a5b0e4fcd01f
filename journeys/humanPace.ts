// The pace of a person, who looks before the next tap: the app keeps a quicker one off whatever came to that place
// since the last.
import { setTimeout as rest } from 'node:timers/promises'
import type { Locator, Page } from '@playwright/test'

const TAP_INTERVAL_MS = 850
/** Of a hurried finger: by then a page has changed and a menu is gone, but nobody has read what is there now. */
export const QUICK_TAP_INTERVAL_MS = 350
const CHECK_INTERVAL_MS = 20
/** Further away a quick tap is meant for what it meets. */
const NEARBY_PX = 80

type Point = readonly [x: number, y: number]

/** Taps there once the last one is long enough ago. */
export function createTapPacer(): (point: Point, tap: () => Promise<void>) => Promise<void> {
  let lastTap: { point: Point; at: number } | null = null
  return async (point, tap) => {
    const isNear = lastTap && Math.hypot(point[0] - lastTap.point[0], point[1] - lastTap.point[1]) < NEARBY_PX
    if (lastTap && isNear) await rest(Math.max(0, lastTap.at + TAP_INTERVAL_MS - performance.now()))
    await tap()
    lastTap = { point, at: performance.now() }
  }
}

/** Where it stands once it was brought into sight, as every click does first. */
function scrollIntoViewAndGetCenter(element: Element): Point {
  // Only this one leaves alone what is seen already. The types of browsers don't know it.
  ;(element as Element & { scrollIntoViewIfNeeded: () => void }).scrollIntoViewIfNeeded()
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

/** A button of a sheet that slides in isn't yet where it will be pressed. */
async function waitForStableCenter(button: Locator, timeout?: number): Promise<Point> {
  const getCenter = () => button.evaluate(scrollIntoViewAndGetCenter, undefined, { timeout })
  let center = await getCenter()
  for (;;) {
    await rest(CHECK_INTERVAL_MS)
    const newCenter = await getCenter()
    if (Math.hypot(newCenter[0] - center[0], newCenter[1] - center[1]) < 1) return newCenter
    center = newCenter
  }
}

const tapPacers = new WeakMap<Page, ReturnType<typeof createTapPacer>>()

/** What comes into sight from elsewhere is looked at before anything of it is pressed. */
const READING_MS = 1600

/** How long its first words have stood there. A busy machine takes its time for them. */
const msSinceFirstPaint = () => {
  const [first] = performance.getEntriesByName('first-contentful-paint')
  return first ? performance.now() - first.startTime : 0
}

interface SiteVisit {
  origin: string
  /** It came from elsewhere: the same app didn't go on to another of its pages. */
  isNew: boolean
}

const siteVisits = new WeakMap<Page, SiteVisit>()

/** From the first page on, which is not the app's. */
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

/** By the page's own time: a busy one would hear of the lift before it has taken the press for a long one. */
async function longPress(page: Page, point: Point, ms: number): Promise<void> {
  await page.mouse.move(...point)
  await page.mouse.down()
  await page.evaluate(time => new Promise(done => setTimeout(done, time)), ms)
  await page.mouse.up()
}

/** For every click that isn't sent to a bare place, in whatever page. */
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
    if (isNew) await rest(Math.max(0, READING_MS - (await this.page().evaluate(msSinceFirstPaint))))
    const tapPacer = tapPacers.get(this.page()) ?? createTapPacer()
    tapPacers.set(this.page(), tapPacer)
    await tapPacer(center, press)
  }
}
