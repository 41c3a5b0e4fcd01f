// The focus of whoever uses a browser's keyboard: never under what floats over a page, and after Back where it was.
// What has it can be opened.

/** What had it last on each page, by the page's number in `browserBack`. */
const last = new Map<number, WeakRef<HTMLElement>>()
/** A finger needs no focus, and a field would bring up the phone's keyboard for it. */
let usesKeys = false

const pageNow = () => Number(window.history.state?.page ?? 0)

function onFocus({ target }: FocusEvent): void {
  if (!usesKeys || !(target instanceof HTMLElement)) return
  last.set(pageNow(), new WeakRef(target))
  // The browser itself scrolls first, and only to the edge.
  requestAnimationFrame(() => document.activeElement === target && uncover(target))
}

function uncover(element: HTMLElement): void {
  const { left, top, width, height } = element.getBoundingClientRect()
  const above = document.elementFromPoint(left + width / 2, top + height / 2)
  if (!above || element.contains(above) || above.contains(element)) return
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (around.scrollHeight <= around.clientHeight || getComputedStyle(around).overflowY !== 'auto') continue
    const room = around.getBoundingClientRect()
    around.scrollBy({ top: top + height / 2 - room.top - room.height / 2 })
    return
  }
}

/** The router needs a moment to show the page. */
const TRIES_MS = [30, 150, 500]

function onReturn(): void {
  const page = pageNow()
  const element = usesKeys && last.get(page)?.deref()
  if (!element) return
  for (const ms of TRIES_MS) {
    setTimeout(() => {
      if (pageNow() !== page || last.get(page)?.deref() !== element || !element.checkVisibility()) return
      element.focus({ preventScroll: true })
    }, ms)
  }
}

/** Of its own accord a browser follows only links that have an address: those to chats and files have none. */
function onEnter(event: KeyboardEvent): void {
  const { key, repeat, target } = event
  if (key !== 'Enter' || repeat || !(target instanceof HTMLElement)) return
  if (target.matches('[role=link]:not(a)')) target.click()
}

if (typeof document !== 'undefined') {
  const note = (event: Event) => {
    usesKeys = event.type === 'keydown'
  }
  document.addEventListener('keydown', note, true)
  document.addEventListener('keydown', onEnter, true)
  document.addEventListener('pointerdown', note, true)
  document.addEventListener('focusin', onFocus)
  window.addEventListener('popstate', onReturn)
}
