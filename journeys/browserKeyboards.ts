// The keyboards of phones' browsers, as their pages meet them. Each opens under the field that has the focus.
import type { Phone } from './phone'

/** What is left of the display, from top to bottom. */
export type VerticalRange = readonly [top: number, bottom: number]

const WINDOW_HEIGHT = 664
const KEYBOARD_HEIGHT = 300

const visibleRange = (isOpen: boolean): VerticalRange => [
  0,
  isOpen ? WINDOW_HEIGHT - KEYBOARD_HEIGHT : WINDOW_HEIGHT,
]

async function simulateShrinkingWindow({ page }: Phone) {
  await page.setViewportSize({ width: 390, height: WINDOW_HEIGHT })
  return async (isOpen: boolean): Promise<VerticalRange> => {
    const range = visibleRange(isOpen)
    await page.setViewportSize({ width: 390, height: range[1] })
    return range
  }
}

/**
 * Safari's on an iPhone leaves the page as high as it is. Safari moves all of it up until the field is seen, and tells of
 * that only after it has told of the keyboard. It does so again when it takes what is written to be covered, and leaves
 * the page there when the keyboard is gone. A keyboard that is told of early has no height yet.
 */
const simulateCoveringKeyboard =
  (movesWithinWindow: boolean, isReportedEarly: boolean) =>
  async ({ page }: Phone) => {
    await page.setViewportSize({ width: 390, height: WINDOW_HEIGHT })
    await page.addInitScript(
      ([keyboard, movesWithinWindow, isReportedEarly]) => {
        const realViewport = window.visualViewport!
        let coveredHeight = 0
        const fakeViewport = Object.defineProperties(new EventTarget(), {
          scale: { value: 1 },
          width: { get: () => realViewport.width },
          height: { get: () => realViewport.height - coveredHeight },
          pageTop: { get: () => window.scrollY },
          offsetTop: { get: () => (movesWithinWindow ? window.scrollY : 0) },
        })
        const coveredFieldHeight = () => {
          const { bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {}
          return coveredHeight && Math.max(0, bottom - realViewport.height + coveredHeight)
        }
        window.addEventListener('input', () => window.scrollBy(0, coveredFieldHeight()))
        if (movesWithinWindow)
          window.addEventListener('scroll', () => fakeViewport.dispatchEvent(new Event('scroll')))
        const showKeyboard = (isOpen: boolean) => {
          const dispatchResize = () => fakeViewport.dispatchEvent(new Event('resize'))
          if (isReportedEarly) dispatchResize()
          const moveKeyboard = () => {
            coveredHeight = isOpen ? keyboard : 0
            // The page can be moved by as much as is covered, also by a finger.
            document.documentElement.style.paddingBottom = `${keyboard}px`
            const scrollDistance = coveredFieldHeight()
            if (!isReportedEarly) dispatchResize()
            window.scrollBy(0, scrollDistance)
          }
          setTimeout(moveKeyboard, isReportedEarly ? 200 : 0)
        }
        Object.defineProperty(window, 'visualViewport', { value: fakeViewport })
        Object.assign(window, { showKeyboard })
      },
      [KEYBOARD_HEIGHT, movesWithinWindow, isReportedEarly] as const,
    )
    return async (isOpen: boolean): Promise<VerticalRange> => {
      await page.evaluate(`showKeyboard(${isOpen})`)
      return visibleRange(isOpen)
    }
  }

export const BROWSER_KEYBOARDS = {
  'makes the window lower': simulateShrinkingWindow,
  'lies over the page, which is moved within its window': simulateCoveringKeyboard(true, false),
  'lies over the page, which is scrolled, and is told of early': simulateCoveringKeyboard(false, true),
}
