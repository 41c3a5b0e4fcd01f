// A browser that is slowed like a phone, and how long it takes until something can be read in it.
import type { Browser, Page } from '@playwright/test'

export const SLOWDOWN = 6

export async function slowPhone(browser: Browser, pairingLink: string): Promise<Page> {
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.addInitScript(`window.whenReadable = ${whenReadable}`)
  await page.goto(pairingLink)
  await page.getByText('What should we build?').waitFor()
  await page.waitForLoadState('networkidle')
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  return page
}

/**
 * Runs in the page. Gives the start of the first frame in which a text stands on the screen and is more there than
 * not, as milliseconds since `begin`, which starts what leads to it.
 */
export function whenReadable(text: string, begin: () => number | Promise<number>): Promise<number> {
  const canBeRead = (place: Element) => {
    let opacity = 1
    for (let at: Element | null = place; at; at = at.parentElement)
      opacity *= Number(getComputedStyle(at).opacity)
    const { left, top, width } = place.getBoundingClientRect()
    return opacity >= 0.5 && width > 0 && left >= 0 && top > 0 && top < innerHeight
  }
  const places = () => {
    const found = document.evaluate(`//*[text()[contains(.,"${text}")]]`, document, null, 7)
    return Array.from({ length: found.snapshotLength }, (_, i) => found.snapshotItem(i) as Element)
  }
  return new Promise(done => {
    const look = (start: number) => {
      const frame = performance.now()
      if (places().some(canBeRead)) done(frame - start)
      else requestAnimationFrame(() => look(start))
    }
    Promise.resolve(begin()).then(look)
  })
}

/** Milliseconds from the change of the address until the text can be read. */
export function opening(page: Page, address: string, text: string): Promise<number> {
  return page.evaluate(
    ([to = '', wanted = '']) =>
      whenReadable(wanted, () => {
        const start = performance.now()
        history.pushState(null, '', to)
        dispatchEvent(new PopStateEvent('popstate'))
        return start
      }),
    [address, text],
  )
}
