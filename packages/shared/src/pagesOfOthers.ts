// Restricts untrusted web pages, such as those that agents create, wherever they are shown. A content security policy
// isn't enough: it doesn't stop a page from sending data to other hosts through WebRTC or resource hints.

/** Public hosts of script libraries. */
export const PAGE_APP_LIBRARY_HOSTS = [
  'https://cdn.jsdelivr.net',
  'https://cdnjs.cloudflare.com',
  'https://unpkg.com',
] as const
export const FONT_STYLES = 'https://fonts.googleapis.com'
export const FONT_FILES = 'https://fonts.gstatic.com'
/** All hosts from which an untrusted page may load something. */
export const LIBRARIES = [...PAGE_APP_LIBRARY_HOSTS, FONT_STYLES, FONT_FILES]

/**
 * Returns the response headers for an untrusted page. They limit its connections to its own server and, with
 * `libraries`, the hosts in `LIBRARIES`. In browsers that ignore the first header, `PAGE_GUARD` blocks as many
 * connections as it can.
 */
export function headersOfOthers({ libraries = false } = {}): Record<string, string> {
  const hosts = libraries ? LIBRARIES.map(host => ` "${host}"`) : []
  // Redirects have to be allowed, because library hosts redirect to the latest version, and servers on the computer
  // redirect after a form is submitted.
  const redirects = libraries ? ';redirects=allow' : ''
  return {
    'connection-allowlist': `(response-origin${hosts.join('')})${redirects}`,
    'x-dns-prefetch-control': 'off',
  }
}

/**
 * Allows dialogs only after a tap, because an open dialog blocks the complete app. Blocks dialogs that ask before the
 * page is left, and the `print` command, because they would bypass this limit.
 */
const DIALOG_GUARD = `{
  const { apply } = Reflect
  const { dispatchEvent, Event } = window
  const { stopImmediatePropagation } = Event.prototype
  const blockUnloadDialog = event => {
    if (!event.isTrusted) return
    apply(stopImmediatePropagation, event, [])
    // The page may save data when it is left. So send it the event again, as one that can't open a dialog.
    apply(dispatchEvent, window, [new Event('beforeunload')])
  }
  // A promise callback of the page can still get the real event from window.event. Delete returnValue and make the
  // listener passive, so that the callback can't open the dialog.
  delete window.BeforeUnloadEvent?.prototype.returnValue
  addEventListener('beforeunload', blockUnloadDialog, { capture: true, passive: true })
  const { execCommand } = Document.prototype
  const { toLowerCase } = String.prototype
  Document.prototype.execCommand = function (name, ...rest) {
    const command = apply(toLowerCase, name, [])
    return command !== 'print' && apply(execCommand, this, [command, ...rest])
  }
  const { userActivation } = navigator
  const hasTransientActivation =
    userActivation && Object.getOwnPropertyDescriptor(UserActivation.prototype, 'isActive').get.bind(userActivation)
  // Budget for dialogs. A tap refills it, and so does any answer except Cancel. Dialogs may open long after the tap,
  // because the page may first wait for a timer or load a file.
  let dialogBudget = 0
  const refillBudgetAfterTap = () => {
    if (hasTransientActivation?.()) dialogBudget = 30
  }
  addEventListener('click', refillBudgetAfterTap, true)
  // A dialog costs most if it is closed immediately, because users do this to get out of repeated dialogs. A print
  // dialog always costs as much, because closing it takes longer. After 5 seconds without a dialog, the next one is
  // free: it may belong to another timer.
  const now = performance.now.bind(performance)
  let lastDialogClosedAt = 0
  // The page can pass an object whose toString method opens more dialogs, which isShowingDialog blocks. The method
  // can also take long, as if the user were reading. So call it before measuring the time.
  let isShowingDialog = false
  const toOptionalString = value => (value === undefined ? value : \`\${value}\`)
  for (const name of ['alert', 'confirm', 'prompt', 'print']) {
    const showDialog = window[name]
    window[name] = (...args) => {
      if (!isShowingDialog) refillBudgetAfterTap()
      if (isShowingDialog || dialogBudget <= 0) return name === 'confirm' ? false : null
      isShowingDialog = true
      try {
        const message = toOptionalString(args[0])
        const defaultValue = toOptionalString(args[1])
        const shownAt = now()
        const answer = args.length > 0 ? showDialog(message, defaultValue) : showDialog()
        if (answer || answer === '') dialogBudget = 30
        else if (shownAt - lastDialogClosedAt < 5000)
          dialogBudget -= name === 'print' || now() - shownAt < 1500 ? 10 : 1
        return answer
      } finally {
        isShowingDialog = false
        lastDialogClosedAt = now()
      }
    }
  }
}`

/**
 * Script that runs before all scripts of an untrusted page. Removes WebRTC, which could send data to other hosts, and
 * restricts dialogs. Also removes frames with their own HTML, because the page could use them to restore WebRTC. Saves
 * the built-in functions that it needs, because the page can replace them.
 */
export const PAGE_GUARD = `(() => {
  'use strict' // Otherwise the page could get these functions from function.caller, and remove them as listeners.
  const { apply } = Reflect
  const { attachShadow, remove, hasAttribute, insertAdjacentHTML } = Element.prototype
  const { observe } = MutationObserver.prototype
  const { startsWith } = String.prototype
  const { get: getSrc } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'src')
  for (const name of Object.getOwnPropertyNames(window)) if (/^(?:webkit|moz)?RTC/.test(name)) delete window[name]
  const isHarmless = frame => {
    try {
      return !apply(hasAttribute, frame, ['srcdoc']) && !apply(startsWith, apply(getSrc, frame, []), ['javascript:'])
    } catch {
      return false // The src getter throws for frame, object and embed elements.
    }
  }
  const watchForHarmfulFrames = (root, { querySelectorAll }) => {
    const removeHarmfulFrames = () => {
      const frames = apply(querySelectorAll, root, ['iframe, frame, object, embed'])
      for (let i = 0; frames[i]; i++) if (!isHarmless(frames[i])) apply(remove, frames[i], [])
    }
    const observerOptions = { childList: true, subtree: true, attributeFilter: ['src', 'srcdoc'] }
    apply(observe, new MutationObserver(removeHarmfulFrames), [root, observerOptions])
  }
  watchForHarmfulFrames(document, Document.prototype)
  Element.prototype.attachShadow = function (options) {
    const root = apply(attachShadow, this, [{ ...options, clonable: false }])
    watchForHarmfulFrames(root, DocumentFragment.prototype)
    return root
  }
  for (const owner of [Element.prototype, ShadowRoot.prototype, Document, Document.prototype])
    for (const name of Object.getOwnPropertyNames(owner)) if (/Unsafe$/.test(name)) delete owner[name]
  // The built-in method would remove the guard's listeners, and also the body, which the write method below needs.
  Document.prototype.open = function () {
    if (!this.currentScript) this.body?.replaceChildren()
    return this
  }
  Document.prototype.write = Document.prototype.writeln = function (...htmlParts) {
    const script = this.currentScript
    apply(insertAdjacentHTML, script ?? this.body, [script ? 'beforebegin' : 'beforeend', htmlParts.join('')])
  }
  ${DIALOG_GUARD}
})()`

/**
 * Replaces the storage that pages in a sandbox don't have, because scripts that access it would fail. Keeps the data
 * until the page is closed.
 */
const STORAGE_POLYFILL = `{
  Object.defineProperty(document, 'cookie', { value: '', writable: true })
  delete Navigator.prototype.serviceWorker
  class Memory {
    getItem(key) { return Object.hasOwn(this, key) ? this[key] : null }
    setItem(key, value) { this[key] = value }
    removeItem(key) { delete this[key] }
    clear() { for (const key of Object.keys(this)) delete this[key] }
    key(index) { return Object.keys(this)[index] ?? null }
    get length() { return Object.keys(this).length }
  }
  const set = (storage, key, value) => Reflect.set(storage, key, String(value))
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: new Proxy(new Memory(), { set }) })
}`

/**
 * The guard for a page in the frame that `pageAround` creates. It doesn't run in the outer page, because it would
 * remove this frame.
 */
export const INNER_GUARD = `self === top || ${PAGE_GUARD}`

/**
 * Attributes that could create or hide a frame before the guard can remove it. An additional character in their names
 * disables them.
 */
const FRAME_ATTRIBUTES = /srcdoc|shadowrootmode/gi

/**
 * Matches the start of library URLs without "https:", such as "//unpkg.com/". They only work in a page that was itself
 * loaded over https.
 */
const PROTOCOL_RELATIVE_HOSTS = new RegExp(
  `["'(=](?=(?:${LIBRARIES.map(host => host.replace('https:', '')).join('|')})/)`,
  'gi',
)

/** Finds the link that was clicked, unless the click was on a checkbox or radio button inside the link. */
const CLICKED_LINK = `event.composedPath().find(({ localName, control, type }) =>
  localName === 'a' || (localName && /^(?:checkbox|radio)$/.test(control?.type ?? type)))`

/**
 * Stops links and forms that would leave the page. If the browser stopped them, it would replace the page with an
 * error, and everything that the user entered would be lost.
 */
const NAVIGATION_GUARD = `{
  const pageUrl = () => location.href.split('#')[0]
  // The page's URL up to the token that grants access to it. All other URLs on this server belong to the app.
  const allowedUrlPrefix = pageUrl().split('/', 6).join('/')
  const isExternalUrl = url => {
    try {
      const { protocol, href } = new URL(url, document.baseURI)
      return protocol !== 'javascript:' && !href.startsWith(allowedUrlPrefix) && href.split('#')[0] !== pageUrl()
    } catch {
      return true // A srcdoc page has no base URL, so its relative URLs lead nowhere.
    }
  }
  const blockExternalLink = event => {
    if (event.type !== 'click') return
    const link = ${CLICKED_LINK}
    const href = link?.getAttribute('href') ?? link?.getAttribute('xlink:href')
    if (typeof href === 'string' && isExternalUrl(href)) event.preventDefault()
  }
  addEventListener('click', blockExternalLink)
  // If the page doesn't accept a dropped file, the browser would open the file.
  for (const type of ['dragover', 'drop'])
    addEventListener(type, event => {
      const { types = [] } = event.dataTransfer ?? {}
      // A picture that is dragged within the page also contains a file, but comes with HTML.
      const isFileDrag = types.includes('Files') && !types.includes('text/html')
      if (isFileDrag && event.composedPath()[0].type !== 'file') event.preventDefault()
    })
  // Menus often stop the propagation of clicks. The listener above doesn't receive these, so check their links here.
  for (const name of ['stopPropagation', 'stopImmediatePropagation']) {
    const stopEvent = Event.prototype[name]
    Event.prototype[name] = function () {
      stopEvent.call(this)
      // Let the page's listener finish first: its router would ignore a click that is already prevented. If a script
      // has triggered the click, there is no time to wait, because the link opens before the microtask runs.
      if (this.isTrusted) queueMicrotask(() => blockExternalLink(this))
      else blockExternalLink(this)
    }
  }
  // The sandbox blocks new windows, so nothing is sent and the page stays open. Preventing the submission instead would
  // also affect forms that close a dialog.
  const blockExternalForm = form => {
    const [actionUrl] = (form.getAttribute('action') ?? '').split('#')
    if (isExternalUrl(actionUrl)) form.setAttribute('target', '_blank')
  }
  addEventListener('submit', event => blockExternalForm(event.target), true)
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    blockExternalForm(this)
    submit.call(this)
  }
}`

/** Adds the guard in front of a page. The HTML may begin with anything. */
export function guardedPage(untrustedHtml: string, extraScript = NAVIGATION_GUARD): string {
  // Repeat the doctype, because it doesn't count after the guard. Without a doctype, browsers use the layout rules of
  // very old pages.
  const doctype = /<!doctype/i.test(untrustedHtml.slice(0, 1000)) ? '<!doctype html>' : ''
  const text = untrustedHtml.replace(FRAME_ATTRIBUTES, '$&_').replace(PROTOCOL_RELATIVE_HOSTS, '$&https:')
  // The braces keep the names in this script from colliding with those in the page's own scripts.
  return `${doctype}<script>${PAGE_GUARD}\n${STORAGE_POLYFILL}\n{${extraScript}}</script>${text}`
}

/** Like `guardedPage`, but for a page without a URL of its own. Its links can only lead to places within the page. */
export const guardedText = (untrustedHtml: string) => guardedPage(untrustedHtml, SRCDOC_NAVIGATION)

const SRCDOC_NAVIGATION = `${NAVIGATION_GUARD}
// In a srcdoc page, these methods throw an error for every URL except about:srcdoc, which would end the page's script.
for (const name of ['pushState', 'replaceState']) {
  const updateHistory = history[name]
  history[name] = (state, title, url) => {
    updateHistory.call(history, state, title, String(url ?? location.hash).replace(/^[^#]*/, 'about:srcdoc'))
    // This added an entry to the browser's history, for example for a picture that opened over a view. The empty list
    // makes history.go use that entry. In the web view of an iPhone, no entry is added.
    if (name === 'pushState' && history.length > 1) backStack.push([])
  }
}
addEventListener('popstate', () => backStack.at(-1)?.length || backStack.pop())
// Links within the page add no entry to the browser's history. This list lets the page's own back button undo them. It
// contains the new hash, the previous hash and the previous scroll position of each link.
const backStack = []
const { go } = history
const { scrollTo } = window
history.back = () => history.go(-1)
history.go = delta => {
  const [newHash, previousHash, previousScrollY] = (delta === -1 && backStack.at(-1)) || []
  if (newHash !== location.hash) return go.call(history, delta)
  backStack.pop()
  // Restore the scroll position after the page has rendered the previous view.
  addEventListener('hashchange', () => requestAnimationFrame(() => scrollTo(0, previousScrollY)), { once: true })
  location.replace('about:srcdoc#' + previousHash.slice(1))
}
addEventListener('click', event => {
  const link = ${CLICKED_LINK}
  if (!link?.hasAttribute('href') || event.defaultPrevented) return
  event.preventDefault()
  const [urlWithoutHash, id] = link.getAttribute('href').split('#')
  if (urlWithoutHash !== '' || id === undefined) return
  // Many apps show another view when the hash changes. Replace the URL, so that the phone's Back button still leaves
  // the page.
  const previousView = [location.hash, window.scrollY]
  location.replace('about:srcdoc#' + id)
  if (location.hash !== previousView[0]) backStack.push([location.hash, ...previousView])
  document.getElementById(decodeURIComponent(id))?.scrollIntoView()
})`

/**
 * Puts the page into a sandboxed frame of an outer page, because the phone's web view isn't a frame itself. The sandbox
 * separates the page from the frames inside it, so that it can't use them to restore what `PAGE_GUARD` removed.
 * The policy of the outer page keeps it from opening another site. Without the `base` element, a script that opens
 * "#tab" would open an empty page.
 */
export function pageAround(untrustedHtml: string, title: string): string {
  const quoted = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
  return `<!doctype html><html><head><base href="about:srcdoc">
<meta http-equiv="Content-Security-Policy" content="frame-src 'none'">
<meta name="referrer" content="no-referrer"><meta name="viewport" content="width=device-width,initial-scale=1">
<style>html,body,iframe{display:block;width:100%;height:100%;margin:0;border:0;background:#fff}</style></head><body>
<iframe sandbox="allow-scripts allow-forms allow-modals" title="${quoted(title)}" srcdoc="${quoted(guardedText(untrustedHtml))}"></iframe>
<script>${RESTORE_FRAME}(document.querySelector('iframe'))</script></body></html>`
}

/**
 * Browsers replace a page that tries to open another site with an error, sometimes long after they report the attempt.
 * This script therefore restores the page in a new frame, which no pending error can reach, unless the page leaves
 * again without a tap. In Safari the page never disappears, and restoring it would delete what the user entered. Load
 * events are no alternative, because Safari also sends them for links within the page.
 */
const RESTORE_FRAME = `(frame => {
  let restoredAt = -Infinity
  document.addEventListener('securitypolicyviolation', () => {
    if (navigator.vendor.startsWith('Apple')) return
    if (performance.now() - restoredAt < 2000 && !navigator.userActivation?.isActive) return
    restoredAt = performance.now()
    const blockedFrame = frame
    frame = blockedFrame.cloneNode()
    blockedFrame.replaceWith(frame)
  })
})`
