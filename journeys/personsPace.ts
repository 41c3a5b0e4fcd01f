// The pace of a person, who looks before the next tap: the app keeps a quicker one off whatever came to that place
// since the last.
import { setTimeout as rest } from 'node:timers/promises'
import type { Locator, Page } from '@playwright/test'

const PAUSE_MS = 850
/** Of a hurried finger: by then a page has changed and a menu is gone, but nobody has read what is there now. */
export const QUICK_BEAT_MS = 350
const FRAME_MS = 20
/** Further away a quick tap is meant for what it meets. */
const SAME_PLACE = 80

type Place = readonly [x: number, y: number]

/** Taps there once the last one is long enough ago. */
export function personsPace(): (place: Place, tap: () => Promise<void>) => Promise<void> {
  let last: { place: Place; at: number } | null = null
  return async (place, tap) => {
    const isNear = last && Math.hypot(place[0] - last.place[0], place[1] - last.place[1]) < SAME_PLACE
    if (last && isNear) await rest(Math.max(0, last.at + PAUSE_MS - performance.now()))
    await tap()
    last = { place, at: performance.now() }
  }
}

/** Where it stands once it was brought into sight, as every click does first. */
function placeOf(element: Element): Place {
  // Only this one leaves alone what is seen already. The types of browsers don't know it.
  ;(element as Element & { scrollIntoViewIfNeeded: () => void }).scrollIntoViewIfNeeded()
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

/** A button of a sheet that slides in isn't yet where it will be pressed. */
async function placeAtRest(button: Locator, timeout?: number): Promise<Place> {
  const look = () => button.evaluate(placeOf, undefined, { timeout })
  let place = await look()
  for (;;) {
    await rest(FRAME_MS)
    const now = await look()
    if (Math.hypot(now[0] - place[0], now[1] - place[1]) < 1) return now
    place = now
  }
}

const fingers = new WeakMap<Page, ReturnType<typeof personsPace>>()

/** What comes into sight from elsewhere is looked at before anything of it is pressed. */
const LOOKS_MS = 1600

/** How long its first words have stood there. A busy machine takes its time for them. */
const readFor = () => {
  const [first] = performance.getEntriesByName('first-contentful-paint')
  return first ? performance.now() - first.startTime : 0
}

interface Shown {
  origin: string
  /** It came from elsewhere: the same app didn't go on to another of its pages. */
  isNew: boolean
}

const shown = new WeakMap<Page, Shown>()

/** From the first page on, which is not the app's. */
export function lookAt(page: Page): Shown {
  const before = shown.get(page)
  if (before) return before
  const first = { origin: '', isNew: true }
  shown.set(page, first)
  page.on('domcontentloaded', () => {
    const { origin } = new URL(page.url())
    const isSame = shown.get(page)?.origin === origin
    shown.set(page, { origin, isNew: !isSame })
  })
  return first
}

/** By the page's own time: a busy one would hear of the lift before it has taken the press for a long one. */
async function hold(page: Page, place: Place, ms: number): Promise<void> {
  await page.mouse.move(...place)
  await page.mouse.down()
  await page.evaluate(time => new Promise(done => setTimeout(done, time)), ms)
  await page.mouse.up()
}

/** For every click that isn't sent to a bare place, in whatever page. */
export function clickAtPersonsPace(page: Page): void {
  const locators: Pick<Locator, 'click'> = Object.getPrototypeOf(page.locator('body'))
  const { click } = locators
  if (click.name === 'clickInTime') return
  locators.click = async function clickInTime(this: Locator, options) {
    if (options?.trial) return click.call(this, options)
    const press = async () => {
      const { delay } = options ?? {}
      await click.call(this, { ...options, trial: delay !== undefined })
      if (delay !== undefined) await hold(this.page(), await this.evaluate(placeOf), delay)
    }
    const place = await placeAtRest(this, options?.timeout)
    const { isNew } = lookAt(this.page())
    if (isNew) await rest(Math.max(0, LOOKS_MS - (await this.page().evaluate(readFor))))
    const finger = fingers.get(this.page()) ?? personsPace()
    fingers.set(this.page(), finger)
    await finger(place, press)
  }
}
