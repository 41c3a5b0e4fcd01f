// Keyboard navigation in a browser. Keeps the focused element visible, restores the focus after going back, and lets
// keys press elements that browsers ignore.

/** The element that last had the focus on each page, by the page number of `browserBack`. */
const lastFocusedByPage = new Map<number, WeakRef<HTMLElement>>()
/**
 * Whether the user navigates with the keyboard. Only then is the focus restored, because a focused text field would
 * open a phone's keyboard.
 */
let isUsingKeyboard = false

const currentPage = () => Number(window.history.state?.page ?? 0)

function onFocus({ target }: FocusEvent): void {
  if (!isUsingKeyboard || !(target instanceof HTMLElement)) return
  lastFocusedByPage.set(currentPage(), new WeakRef(target))
  // Wait until the browser has scrolled to the element. It may only scroll the element to the edge, where a floating
  // bar can cover it.
  requestAnimationFrame(() => document.activeElement === target && scrollIntoFreeArea(target))
}

function scrollIntoFreeArea(element: HTMLElement): void {
  // Scroll the element completely into view. If its center were outside of the screen, as in a list that scrolls
  // sideways, `elementFromPoint` would find nothing.
  element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const { left, top, width, height } = element.getBoundingClientRect()
  const coveringElement = document.elementFromPoint(left + width / 2, top + height / 2)
  if (!coveringElement || element.contains(coveringElement) || coveringElement.contains(element)) return
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement) {
    if (ancestor.scrollHeight <= ancestor.clientHeight || getComputedStyle(ancestor).overflowY !== 'auto')
      continue
    ancestor.scrollBy({ top: top + height / 2 - middleOfFreeArea(ancestor, left + width / 2) })
    return
  }
}

const STEP = 8

/** Returns the vertical center of the largest part of the list that isn't covered by floating elements. */
function middleOfFreeArea(list: HTMLElement, x: number): number {
  const { top, bottom } = list.getBoundingClientRect()
  let [from, largest, middle] = [top, 0, (top + bottom) / 2]
  for (let y = top + 1; y < bottom; y += STEP) {
    if (!list.contains(document.elementFromPoint(x, y))) from = y + STEP
    else if (y - from > largest) [largest, middle] = [y - from, (from + y) / 2]
  }
  return middle
}

/** Try several times, because it takes a moment until the router shows the page. */
const RETRY_DELAYS_MS = [30, 150, 500]

function restoreFocus(): void {
  const page = currentPage()
  const element = isUsingKeyboard && lastFocusedByPage.get(page)?.deref()
  if (!element) return
  for (const ms of RETRY_DELAYS_MS) {
    setTimeout(() => {
      if (
        currentPage() !== page ||
        lastFocusedByPage.get(page)?.deref() !== element ||
        !element.checkVisibility()
      )
        return
      element.focus({ preventScroll: true })
    }, ms)
  }
}

/** Elements that the space bar selects or toggles. React Native for Web supports this only for buttons. */
const SPACE_BAR_TARGETS = ['radio', 'checkbox', 'switch', 'tab']
  .map(role => `[role=${role}]:not(input)`)
  .join()

function onKey(event: KeyboardEvent): void {
  const { key, repeat, target } = event
  if (!(target instanceof HTMLElement)) return
  const isChoice = key === ' ' && target.matches(SPACE_BAR_TARGETS)
  // Links to chats and files have no address, so browsers don't open them when the user presses Enter.
  const isLink = key === 'Enter' && target.matches('[role=link]:not(a)')
  if (isChoice) {
    event.preventDefault()
    // Don't let the element handle the key, too. It would react twice.
    event.stopPropagation()
  }
  if ((isChoice || isLink) && !repeat) target.click()
}

if (typeof document !== 'undefined') {
  const updateIsUsingKeyboard = (event: Event) => {
    isUsingKeyboard = event.type === 'keydown'
  }
  document.addEventListener('keydown', updateIsUsingKeyboard, true)
  document.addEventListener('keydown', onKey, true)
  document.addEventListener('pointerdown', updateIsUsingKeyboard, true)
  document.addEventListener('focusin', onFocus)
  window.addEventListener('popstate', restoreFocus)
}
