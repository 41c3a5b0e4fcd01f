// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { hasMouse } from './mouse'
import { keepPageAboveKeyboard } from './pageAboveKeyboard.web'

// Vitest moves this call above the imports, so the tested code gets the mock too. Without a mouse
// is the default; a test can override it.
vi.mock('./mouse', () => ({ hasMouse: vi.fn(() => false) }))

/**
 * Each test stores its own stop function here, so that its listeners are gone before the next test
 * starts.
 */
let stop = () => {}
afterEach(() => {
  stop()
  vi.useRealTimers()
})

/**
 * What differs from the basic case: a viewport 364 high, scale 1, no mouse and a focused textarea.
 */
interface Case {
  height?: number
  scale?: number
  mouse?: boolean
  focused?: string
}

/** The height and transform of the body, and whether the page is scrolled to its top after the keyboard has closed. */
type Room = [height: string, transform: string, isScrolledToTop: boolean]
const AS_IT_IS: Room = ['', '', false]

// In the first case, the viewport shrinks from 664 to 364 and starts 250 down the page, so the
// body gets that height and is moved by 250px. A height of 600 is only 64 less and changes
// nothing. In landscape, the body keeps its size, but the page is still scrolled to its top
// afterwards.
test.each<[string, Case, Room?]>([
  ['ends above the keyboard, even if Safari has moved it', {}, ['364px', 'translateY(250px)', true]],
  ['ignores a bar of the browser', { height: 600 }],
  ['is not resized while the user has zoomed in', { scale: 1.5 }],
  ['is not resized in landscape', { height: 130 }, ['', '', true]],
  ['is not resized on a laptop', { mouse: true }],
  ['is not resized if no text field has the focus', { focused: 'div' }],
])('the page %s', (_, { mouse = false, focused = 'textarea', ...now }, room = AS_IT_IS) => {
  const [height, transform, isScrolledToTop] = room
  const fullViewport = { height: 664, scale: 1 }
  const viewport = Object.assign(new EventTarget(), fullViewport, { pageTop: 0 })
  // Changes the viewport, reports a resize and reads the styles at once, so the body must be
  // updated within the event. `show({})` reports a resize without any change.
  const show = (change: object) => {
    Object.assign(viewport, change)
    viewport.dispatchEvent(new Event('resize'))
    return [document.body.style.height, document.body.style.transform]
  }
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReset()
  vi.stubGlobal('visualViewport', viewport)
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(664)
  vi.mocked(hasMouse).mockReturnValue(mouse)
  document.body.innerHTML = `<${focused} tabindex="0"></${focused}>`
  stop = keepPageAboveKeyboard()
  document.querySelector<HTMLElement>(focused)?.focus()
  expect(show({ height: 364, pageTop: 250, ...now })).toEqual([height, transform])
  // Pressing a button may take the focus from the text field. Nothing may move before the keyboard has closed.
  document.querySelector<HTMLElement>(focused)?.blur()
  expect(show({})).toEqual([height, transform])
  expect(scrollTo).not.toHaveBeenCalled()
  expect(show(fullViewport)).toEqual(['', ''])
  expect(scrollTo.mock.calls).toEqual(isScrolledToTop ? [[0, 0]] : [])
})

// The columns after the name are the user's movement, whether the first resize still reports the
// old height, and the expected number of scrolls.
test.each<[string, string | null, boolean, number]>([
  ['comes into view once the keyboard is open', null, false, 1],
  ['comes into view if the browser reports the old height first', null, true, 1],
  ['stays where the user has dragged it meanwhile', 'touchmove', false, 0],
  ['stays where the user has scrolled it meanwhile', 'wheel', false, 0],
  ['stays there if the browser reports the old height first', 'touchmove', true, 0],
])('the field %s', (_, movement, isHeightLate, times) => {
  vi.useFakeTimers()
  const viewport = Object.assign(new EventTarget(), { height: 664, scale: 1, pageTop: 0 })
  vi.stubGlobal('visualViewport', viewport)
  vi.mocked(hasMouse).mockReturnValue(false)
  document.body.innerHTML = '<textarea></textarea>'
  const field = document.querySelector('textarea')!
  field.scrollIntoView = vi.fn()
  stop = keepPageAboveKeyboard()
  field.focus()
  // If the height is late, the event arrives while it is still 664. The change to 364 then comes
  // without another event.
  if (!isHeightLate) viewport.height = 364
  viewport.dispatchEvent(new Event('resize'))
  viewport.height = 364
  if (movement) field.dispatchEvent(new Event(movement, { bubbles: true }))
  // Runs all delayed work before counting, so a scroll that is merely postponed is counted too.
  vi.runAllTimers()
  expect(field.scrollIntoView).toHaveBeenCalledTimes(times)
})
