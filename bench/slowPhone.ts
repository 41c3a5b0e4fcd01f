// Opens the app in a browser with a CPU as slow as a phone's, and measures how long it takes until a text can be read.
import type { Browser, Page } from '@playwright/test'

export const CPU_SLOWDOWN = 6

export async function openSlowPhone(browser: Browser, pairingLink: string): Promise<Page> {
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.addInitScript(`window.whenReadable = ${whenReadable}`)
  await page.goto(pairingLink)
  await page.getByText('What should we build?').waitFor()
  await page.waitForLoadState('networkidle')
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  return page
}

/**
 * Runs in the page. Calls `begin`, which triggers a change and returns its start time. Resolves with the milliseconds
 * from then until the first frame in which the text is on the screen and at least half opaque.
 */
export function whenReadable(text: string, begin: () => number | Promise<number>): Promise<number> {
  const isReadable = (element: Element) => {
    let opacity = 1
    for (let ancestor: Element | null = element; ancestor; ancestor = ancestor.parentElement)
      opacity *= Number(getComputedStyle(ancestor).opacity)
    const { left, top, width } = element.getBoundingClientRect()
    return opacity >= 0.5 && width > 0 && left >= 0 && top > 0 && top < innerHeight
  }
  const findElements = () => {
    const found = document.evaluate(`//*[text()[contains(.,"${text}")]]`, document, null, 7)
    return Array.from({ length: found.snapshotLength }, (_, i) => found.snapshotItem(i) as Element)
  }
  return new Promise(done => {
    const checkFrame = (start: number) => {
      const frame = performance.now()
      if (findElements().some(isReadable)) done(frame - start)
      else requestAnimationFrame(() => checkFrame(start))
    }
    Promise.resolve(begin()).then(checkFrame)
  })
}

/** Opens an address of the app without reloading it. Returns the milliseconds until the text can be read. */
export function openingTime(page: Page, address: string, text: string): Promise<number> {
  return page.evaluate(
    ([url = '', expectedText = '']) =>
      whenReadable(expectedText, () => {
        const start = performance.now()
        history.pushState(null, '', url)
        dispatchEvent(new PopStateEvent('popstate'))
        return start
      }),
    [address, text],
  )
}
