// Simulates the on-screen keyboards of mobile browsers. They differ in how they make room for the focused field and
// which events the page receives.
import type { Phone } from './phone'

/** Top and bottom edge in pixels, for example of the area above the keyboard. */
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
 * Simulates Safari on the iPhone, where the keyboard covers the page instead of shrinking it. Safari moves the whole
 * page up until the focused field is visible, and sends the event for this move after the event for the keyboard. It
 * moves the page again if it considers the typed text covered, and leaves the page there when the keyboard closes. If
 * the event for the keyboard comes early, the height of the keyboard isn't known yet.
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
            // Adds space at the end of the page, so that it can be scrolled by the height of the keyboard, also by the
            // user.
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
  'shrinks the window': simulateShrinkingWindow,
  'covers the page and moves it within the window': simulateCoveringKeyboard(true, false),
  'covers and scrolls the page, and is reported early': simulateCoveringKeyboard(false, true),
}
