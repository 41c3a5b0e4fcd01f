// The keyboards of phones' browsers, as their pages meet them. Each opens under the field that has the focus.
import type { Phone } from './phone'

/** What is left of the display, from top to bottom. */
export type Seen = readonly [top: number, bottom: number]

const HEIGHT = 664
const KEYBOARD = 300

const seenWhen = (isOpen: boolean): Seen => [0, isOpen ? HEIGHT - KEYBOARD : HEIGHT]

async function makesWindowLower({ page }: Phone) {
  await page.setViewportSize({ width: 390, height: HEIGHT })
  return async (isOpen: boolean): Promise<Seen> => {
    const seen = seenWhen(isOpen)
    await page.setViewportSize({ width: 390, height: seen[1] })
    return seen
  }
}

/**
 * Safari's on an iPhone leaves the page as high as it is. Safari moves all of it up until the field is seen, and tells of
 * that only after it has told of the keyboard. It does so again when it takes what is written to be covered, and leaves
 * the page there when the keyboard is gone. A keyboard that is told of early has no height yet.
 */
const liesOverPage =
  (isWithinWindow: boolean, isToldEarly: boolean) =>
  async ({ page }: Phone) => {
    await page.setViewportSize({ width: 390, height: HEIGHT })
    await page.addInitScript(
      ([keyboard, isWithinWindow, isToldEarly]) => {
        const whole = window.visualViewport!
        let covered = 0
        const seen = Object.defineProperties(new EventTarget(), {
          scale: { value: 1 },
          width: { get: () => whole.width },
          height: { get: () => whole.height - covered },
          pageTop: { get: () => window.scrollY },
          offsetTop: { get: () => (isWithinWindow ? window.scrollY : 0) },
        })
        const hidden = () => {
          const { bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {}
          return covered && Math.max(0, bottom - whole.height + covered)
        }
        window.addEventListener('input', () => window.scrollBy(0, hidden()))
        if (isWithinWindow) window.addEventListener('scroll', () => seen.dispatchEvent(new Event('scroll')))
        const showKeyboard = (isOpen: boolean) => {
          const tell = () => seen.dispatchEvent(new Event('resize'))
          if (isToldEarly) tell()
          const cover = () => {
            covered = isOpen ? keyboard : 0
            // The page can be moved by as much as is covered, also by a finger.
            document.documentElement.style.paddingBottom = `${keyboard}px`
            const moved = hidden()
            if (!isToldEarly) tell()
            window.scrollBy(0, moved)
          }
          setTimeout(cover, isToldEarly ? 200 : 0)
        }
        Object.defineProperty(window, 'visualViewport', { value: seen })
        Object.assign(window, { showKeyboard })
      },
      [KEYBOARD, isWithinWindow, isToldEarly] as const,
    )
    return async (isOpen: boolean): Promise<Seen> => {
      await page.evaluate(`showKeyboard(${isOpen})`)
      return seenWhen(isOpen)
    }
  }

export const BROWSER_KEYBOARDS = {
  'makes the window lower': makesWindowLower,
  'lies over the page, which is moved within its window': liesOverPage(true, false),
  'lies over the page, which is scrolled, and is told of early': liesOverPage(false, true),
}
