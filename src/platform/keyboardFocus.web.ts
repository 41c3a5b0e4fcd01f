// The focus of whoever uses a browser's keyboard: never under what floats over a page, and after Back where it was.
// What has it can be opened.

/** What had it last on each page, by the page's number in `browserBack`. */
const lastFocusedByPage = new Map<number, WeakRef<HTMLElement>>()
/** A finger needs no focus, and a field would bring up the phone's keyboard for it. */
let isUsingKeyboard = false

const currentPage = () => Number(window.history.state?.page ?? 0)

function onFocus({ target }: FocusEvent): void {
  if (!isUsingKeyboard || !(target instanceof HTMLElement)) return
  lastFocusedByPage.set(currentPage(), new WeakRef(target))
  // The browser itself scrolls first, and only to the edge.
  requestAnimationFrame(() => document.activeElement === target && scrollIntoFreeArea(target))
}

function scrollIntoFreeArea(element: HTMLElement): void {
  // The browser leaves what is half in sight in a strip that scrolls sideways, and nothing would be found at its middle.
  element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  const { left, top, width, height } = element.getBoundingClientRect()
  const above = document.elementFromPoint(left + width / 2, top + height / 2)
  if (!above || element.contains(above) || above.contains(element)) return
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (around.scrollHeight <= around.clientHeight || getComputedStyle(around).overflowY !== 'auto') continue
    around.scrollBy({ top: top + height / 2 - middleOfFreeArea(around, left + width / 2) })
    return
  }
}

const STEP = 8

/** Where the largest part of it begins and ends over which nothing floats. */
function middleOfFreeArea(list: HTMLElement, x: number): number {
  const { top, bottom } = list.getBoundingClientRect()
  let [from, largest, middle] = [top, 0, (top + bottom) / 2]
  for (let y = top + 1; y < bottom; y += STEP) {
    if (!list.contains(document.elementFromPoint(x, y))) from = y + STEP
    else if (y - from > largest) [largest, middle] = [y - from, (from + y) / 2]
  }
  return middle
}

/** The router needs a moment to show the page. */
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

/** What the space bar chooses or switches. React Native for browsers leaves it to buttons. */
const SPACE_BAR_TARGETS = ['radio', 'checkbox', 'switch', 'tab']
  .map(role => `[role=${role}]:not(input)`)
  .join()

function onKey(event: KeyboardEvent): void {
  const { key, repeat, target } = event
  if (!(target instanceof HTMLElement)) return
  const isChoice = key === ' ' && target.matches(SPACE_BAR_TARGETS)
  // Of its own accord a browser follows only links that have an address: those to chats and files have none.
  const isLink = key === 'Enter' && target.matches('[role=link]:not(a)')
  if (isChoice) {
    event.preventDefault()
    // One that knows the key itself would act twice.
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
