// What a page that somebody else made is held by, wherever it is shown. A content policy doesn't keep it from telling
// other hosts: calls between browsers and hints of what might be loaded pass every one of them.

/** Public hosts of script libraries. */
export const PAGE_APP_LIBRARY_HOSTS = [
  'https://cdn.jsdelivr.net',
  'https://cdnjs.cloudflare.com',
  'https://unpkg.com',
] as const
export const FONT_STYLES = 'https://fonts.googleapis.com'
export const FONT_FILES = 'https://fonts.gstatic.com'
/** All that such a page may use from elsewhere. */
export const LIBRARIES = [...PAGE_APP_LIBRARY_HOSTS, FONT_STYLES, FONT_FILES]

/**
 * Whoever serves such a page sends these with it. Browsers that know the first one let the page, its frames and its
 * workers reach nothing else, by any way; in the others the guard below holds the ways that it can.
 */
export function headersOfOthers({ libraries = false } = {}): Record<string, string> {
  const hosts = libraries ? LIBRARIES.map(host => ` "${host}"`) : []
  // Libraries lead on to their newest version, and the computer's servers to the page after a form.
  const redirects = libraries ? ';redirects=allow' : ''
  return {
    'connection-allowlist': `(response-origin${hosts.join('')})${redirects}`,
    'x-dns-prefetch-control': 'off',
  }
}

/**
 * A dialog stops all of the app: a page has one only after a tap, or it could keep the user there for ever. What asks
 * before a page is left would come again and again, and the command to print asks nobody.
 */
const DIALOG_GUARD = `{
  const { apply } = Reflect
  const { dispatchEvent, Event } = window
  const { stopImmediatePropagation } = Event.prototype
  const leaves = event => {
    if (!event.isTrusted) return
    apply(stopImmediatePropagation, event, [])
    // Whoever saves something then still does. This one has no dialog.
    apply(dispatchEvent, window, [new Event('beforeunload')])
  }
  // A promise of the page's own finds the real event in window.event, and would ask with it after all.
  delete window.BeforeUnloadEvent?.prototype.returnValue
  addEventListener('beforeunload', leaves, { capture: true, passive: true })
  const { execCommand } = Document.prototype
  const { toLowerCase } = String.prototype
  Document.prototype.execCommand = function (name, ...more) {
    const command = apply(toLowerCase, name, [])
    return command !== 'print' && apply(execCommand, this, [command, ...more])
  }
  const { userActivation } = navigator
  const isUsed =
    userActivation && Object.getOwnPropertyDescriptor(UserActivation.prototype, 'isActive').get.bind(userActivation)
  // A tap allows the next few, however late: a timer has to end first, or a file to be found. So does each yes.
  let left = 0
  const renew = () => {
    if (isUsed?.()) left = 30
  }
  addEventListener('click', renew, true)
  // What is clicked away at once, right after another one, counts most: that is how somebody wants to get out. Whoever
  // reads a question answers it, and after a while of quiet it may be the fourth timer. To print takes its time anyway.
  const now = performance.now.bind(performance)
  let quietSince = 0
  // A text that is an object could ask again while it is read, and each of those would be let through before the first.
  // It could also take its time, as if the user did: so it is read before the dialog.
  let isAsking = false
  const read = text => (text === undefined ? text : \`\${text}\`)
  for (const name of ['alert', 'confirm', 'prompt', 'print']) {
    const show = window[name]
    window[name] = (...texts) => {
      if (!isAsking) renew()
      if (isAsking || left <= 0) return name === 'confirm' ? false : null
      isAsking = true
      try {
        const text = read(texts[0])
        const preset = read(texts[1])
        const shownAt = now()
        const answer = texts.length > 0 ? show(text, preset) : show()
        if (answer || answer === '') left = 30
        else if (shownAt - quietSince < 5000) left -= name === 'print' || now() - shownAt < 1500 ? 10 : 1
        return answer
      } finally {
        isAsking = false
        quietSince = now()
      }
    }
  }
}`

/**
 * Runs in the page before anything of its own, and holds on to what it uses: the page may change all the rest. In a
 * sandbox a page sees into no other one, so what is taken away here stays away, unless a text of its own makes a frame
 * whose scripts begin anew.
 */
export const PAGE_GUARD = `(() => {
  'use strict' // Or the page could find what calls it, and take that away.
  const { apply } = Reflect
  const { attachShadow, remove, hasAttribute, insertAdjacentHTML } = Element.prototype
  const { observe } = MutationObserver.prototype
  const { startsWith } = String.prototype
  const { get: addressOf } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'src')
  for (const name of Object.getOwnPropertyNames(window)) if (/^(?:webkit|moz)?RTC/.test(name)) delete window[name]
  const isHarmless = frame => {
    try {
      return !apply(hasAttribute, frame, ['srcdoc']) && !apply(startsWith, apply(addressOf, frame, []), ['javascript:'])
    } catch {
      return false // It is no iframe, and has an address of another kind.
    }
  }
  const watch = (root, { querySelectorAll }) => {
    const clear = () => {
      const frames = apply(querySelectorAll, root, ['iframe, frame, object, embed'])
      for (let at = 0; frames[at]; at++) if (!isHarmless(frames[at])) apply(remove, frames[at], [])
    }
    const what = { childList: true, subtree: true, attributeFilter: ['src', 'srcdoc'] }
    apply(observe, new MutationObserver(clear), [root, what])
  }
  watch(document, Document.prototype)
  Element.prototype.attachShadow = function (how) {
    const root = apply(attachShadow, this, [{ ...how, clonable: false }])
    watch(root, DocumentFragment.prototype)
    return root
  }
  for (const owner of [Element.prototype, ShadowRoot.prototype, Document, Document.prototype])
    for (const name of Object.getOwnPropertyNames(owner)) if (/Unsafe$/.test(name)) delete owner[name]
  // A browser's own would take away whatever listens here, and leave no place to write to.
  Document.prototype.open = function () {
    if (!this.currentScript) this.body?.replaceChildren()
    return this
  }
  Document.prototype.write = Document.prototype.writeln = function (...texts) {
    const here = this.currentScript
    apply(insertAdjacentHTML, here ?? this.body, [here ? 'beforebegin' : 'beforeend', texts.join('')])
  }
  ${DIALOG_GUARD}
})()`

/** In a sandbox there is no storage, and a script that asks for it would stop there. This one lasts as long as the page. */
const STORAGE_POLYFILL = `{
  Object.defineProperty(document, 'cookie', { value: '', writable: true })
  delete Navigator.prototype.serviceWorker
  class Memory {
    getItem(key) { return Object.hasOwn(this, key) ? this[key] : null }
    setItem(key, text) { this[key] = text }
    removeItem(key) { delete this[key] }
    clear() { for (const key of Object.keys(this)) delete this[key] }
    key(place) { return Object.keys(this)[place] ?? null }
    get length() { return Object.keys(this).length }
  }
  const set = (held, key, value) => Reflect.set(held, key, String(value))
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: new Proxy(new Memory(), { set }) })
}`

/** For what stands in `pageAround`. In that page itself the guard would take away the frame that holds the other. */
export const INNER_GUARD = `self === top || ${PAGE_GUARD}`

/** Names that would make a frame, or hide one, before the guard could see it. With another letter they mean nothing. */
const FRAME_ATTRIBUTES = /srcdoc|shadowrootmode/gi

/** Where "//host/" stands for a library's address. Only a page that itself came by https would find it there. */
const PROTOCOL_RELATIVE_HOSTS = new RegExp(
  `["'(=](?=(?:${LIBRARIES.map(host => host.replace('https:', '')).join('|')})/)`,
  'gi',
)

/** The link of a click, unless a box inside of it is ticked. */
const CLICKED_LINK = `event.composedPath().find(({ localName, control, type }) =>
  localName === 'a' || (localName && /^(?:checkbox|radio)$/.test(control?.type ?? type)))`

/**
 * A browser puts an error, or nothing, in the place of a page that it keeps from leaving, and all that was written there
 * is lost. So no link and no form may try.
 */
const NAVIGATION_GUARD = `{
  const here = () => location.href.split('#')[0]
  // As far as the grant for this page. All else of the computer's is the app.
  const top = here().split('/', 6).join('/')
  const isAway = address => {
    try {
      const { protocol, href } = new URL(address, document.baseURI)
      return protocol !== 'javascript:' && !href.startsWith(top) && href.split('#')[0] !== here()
    } catch {
      return true // Nothing lies beside a text.
    }
  }
  const keepFromLink = event => {
    if (event.type !== 'click') return
    const link = ${CLICKED_LINK}
    const address = link?.getAttribute('href') ?? link?.getAttribute('xlink:href')
    if (typeof address === 'string' && isAway(address)) event.preventDefault()
  }
  addEventListener('click', keepFromLink)
  // A file that the page has no place for would be opened by the browser.
  for (const type of ['dragover', 'drop'])
    addEventListener(type, event => {
      const { types = [] } = event.dataTransfer ?? {}
      // A picture that is dragged within the page has a file, too.
      const isFile = types.includes('Files') && !types.includes('text/html')
      if (isFile && event.composedPath()[0].type !== 'file') event.preventDefault()
    })
  // Menus keep taps to themselves, and their links lead away all the same.
  for (const name of ['stopPropagation', 'stopImmediatePropagation']) {
    const stop = Event.prototype[name]
    Event.prototype[name] = function () {
      stop.call(this)
      // A router may go on with it, unless it finds it prevented. A script's own click is over before it could wait.
      if (this.isTrusted) queueMicrotask(() => keepFromLink(this))
      else keepFromLink(this)
    }
  }
  // No other window is opened for it, and the page goes on. To keep the form itself back would leave dialogs open.
  const keepFromForm = form => {
    const [address] = (form.getAttribute('action') ?? '').split('#')
    if (isAway(address)) form.setAttribute('target', '_blank')
  }
  addEventListener('submit', event => keepFromForm(event.target), true)
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    keepFromForm(this)
    submit.call(this)
  }
}`

/** The page with the guard in front. It may begin with anything. */
export function guardedPage(untrustedHtml: string, extraScript = NAVIGATION_GUARD): string {
  // Without this mark pages are drawn as they were before there was one; behind the guard it wouldn't count.
  const doctype = /<!doctype/i.test(untrustedHtml.slice(0, 1000)) ? '<!doctype html>' : ''
  const text = untrustedHtml.replace(FRAME_ATTRIBUTES, '$&_').replace(PROTOCOL_RELATIVE_HOSTS, '$&https:')
  // In braces it takes no name away from the page's own scripts.
  return `${doctype}<script>${PAGE_GUARD}\n${STORAGE_POLYFILL}\n{${extraScript}}</script>${text}`
}

/** The same for a page without an address, whose links lead nowhere but to its own places. */
export const guardedText = (untrustedHtml: string) => guardedPage(untrustedHtml, SRCDOC_NAVIGATION)

const SRCDOC_NAVIGATION = `${NAVIGATION_GUARD}
// Any other address is refused, and the script would end there.
for (const name of ['pushState', 'replaceState']) {
  const write = history[name]
  history[name] = (state, title, url) => {
    write.call(history, state, title, String(url ?? location.hash).replace(/^[^#]*/, 'about:srcdoc'))
    // A picture opened over a view is left by the history's own way. An iPhone's web view has none.
    if (name === 'pushState' && history.length > 1) views.push([])
  }
}
addEventListener('popstate', () => views.at(-1)?.length || views.pop())
// The way back from a link isn't in the history, where the page's own button would look for it.
const views = []
const { go } = history
const { scrollTo } = window
history.back = () => history.go(-1)
history.go = by => {
  const [to, from, top] = (by === -1 && views.at(-1)) || []
  if (to !== location.hash) return go.call(history, by)
  views.pop()
  // Where the user was in a long list, once the page has drawn it again.
  addEventListener('hashchange', () => requestAnimationFrame(() => scrollTo(0, top)), { once: true })
  location.replace('about:srcdoc#' + from.slice(1))
}
addEventListener('click', event => {
  const link = ${CLICKED_LINK}
  if (!link?.hasAttribute('href') || event.defaultPrevented) return
  event.preventDefault()
  const [start, id] = link.getAttribute('href').split('#')
  if (start !== '' || id === undefined) return
  // Many an app shows another of its views then. Back leads out of it all the same.
  const from = [location.hash, window.scrollY]
  location.replace('about:srcdoc#' + id)
  if (location.hash !== from[0]) views.push([location.hash, ...from])
  document.getElementById(decodeURIComponent(id))?.scrollIntoView()
})`

/**
 * A whole page around that one, for views that are no frame themselves. Only in a sandbox are the frames inside of a
 * page strangers to it, and what the page around says keeps it from leaving for another site. Without its base, a
 * script that goes to "#tab" would go to an empty page.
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
 * A text that tried to leave is there again, unless it leaves by itself, without a tap. Browsers put their error in its
 * place, some before they tell of it and some long after: so it comes in a frame of its own, which no error is on its
 * way to. Loads don't tell: Safari has one also for another place in the same page. There the text never went, and would
 * lose all that was entered.
 */
const RESTORE_FRAME = `(frame => {
  let returnedAt = -Infinity
  document.addEventListener('securitypolicyviolation', () => {
    if (navigator.vendor.startsWith('Apple')) return
    if (performance.now() - returnedAt < 2000 && !navigator.userActivation?.isActive) return
    returnedAt = performance.now()
    const left = frame
    frame = left.cloneNode()
    left.replaceWith(frame)
  })
})`
