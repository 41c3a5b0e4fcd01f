// Lets phones open development servers that run on this machine. Their pages are served below a path of the desktop
// itself, and URLs in the pages are rewritten to stay below that path.
import { randomUUID } from 'node:crypto'
import { guardedPage, headersOfOthers, LIBRARIES } from '@tarn/shared/pagesOfOthers'
import type { Clock } from '../clock.ts'
import { decodeWebText } from '../machine/decodeWebText.ts'
import type { DevServerRunner } from '../machine/devServerRunner.ts'
import type { ApiEndpoints, HttpRequest, HttpResponse } from '../service/endpoints.ts'
import { readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { PairedDeviceRegistry } from './pairing.ts'

const PREVIEW_PATH = '/api/local-preview/'
const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]'])
const SESSION_LIFETIME_MS = 3_600_000
const BAD_GATEWAY = 502
const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']
/**
 * The only response headers that a development server can send to the phone. Others, such as "Clear-Site-Data", could
 * affect the app, because the pages share the desktop's origin.
 */
const FORWARDED_RESPONSE_HEADERS = ['content-type', 'content-language', 'content-disposition', 'location']
/**
 * Request headers that aren't passed on to the development server, because they describe the phone's connection to the
 * desktop or the sandboxed preview page.
 */
const DROPPED_REQUEST_HEADERS =
  /^(?:host|origin|referer|cookie|connection|keep-alive|upgrade|expect|transfer-encoding|content-length|accept-encoding|range|sec-.*|.*forwarded.*)$/
const MAX_COOKIES = 50
/** A previewed page may use its own server and public script libraries, but can't send data to anyone else. */
const PAGE_POLICY = `default-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob: ${LIBRARIES.join(' ')}; connect-src 'self' data: blob:; frame-src 'self'; object-src 'none'; form-action 'self'`

interface PreviewSession {
  deviceId: string
  origin: string
  expiresAt: number
  /**
   * The development server's cookies by name. They are stored here, because browsers don't store cookies for a
   * sandboxed page.
   */
  cookies: Map<string, string>
}

export function devServerEndpoints(
  devServers: DevServerRunner,
  clock: Clock,
  pairing: PairedDeviceRegistry,
): ApiEndpoints {
  const sessions = new Map<string, PreviewSession>()
  pairing.onDeviceRevoked(deviceId => {
    for (const [token, session] of sessions) if (session.deviceId === deviceId) sessions.delete(token)
  })

  async function forwardRequest({ url, request, body }: HttpRequest): Promise<HttpResponse> {
    const [token = ''] = url.pathname.slice(PREVIEW_PATH.length).split('/', 1)
    const session = sessions.get(token)
    if (!session || session.expiresAt < clock.now()) return { status: 404 }
    const prefix = `${PREVIEW_PATH}${token}`
    const method = request.method ?? 'GET'
    const hasBody = method !== 'GET' && method !== 'HEAD'
    const forwardedHeaders = Object.entries(request.headers).filter(
      ([name]) => !DROPPED_REQUEST_HEADERS.test(name),
    )
    const cookie = [...session.cookies].map(pair => pair.join('=')).join('; ')
    try {
      const response = await fetch(session.origin + url.pathname.slice(prefix.length) + url.search, {
        method,
        redirect: 'manual',
        headers: {
          ...Object.fromEntries(forwardedHeaders),
          ...(cookie && { cookie }),
          // Many servers reject forms from other origins. So pretend that the request comes from one of the server's
          // own pages.
          ...(request.headers.origin && { origin: session.origin }),
        } as Record<string, string>,
        ...(hasBody && { body: new Uint8Array(await body(10_000_000)) }),
      })
      storeCookies(session.cookies, response.headers.getSetCookie())
      const headers: Record<string, string> = {
        ...headersOfOthers({ libraries: true }),
        'content-security-policy': PAGE_POLICY,
      }
      for (const name of FORWARDED_RESPONSE_HEADERS)
        if (response.headers.has(name)) headers[name] = response.headers.get(name)!
      const { location } = headers
      if (location) {
        const redirectUrl = URL.parse(location, response.url)
        if (redirectUrl?.origin !== session.origin) throw new Error(`It redirects to ${location}.`)
        headers.location = prefix + redirectUrl.pathname + redirectUrl.search + redirectUrl.hash
      }
      const bytes = Buffer.from(await response.arrayBuffer())
      const type = headers['content-type']?.toLowerCase() ?? ''
      const content = rewriteUrls(bytes, type, session.origin, prefix)
      // The text was decoded from its original encoding, and is sent as UTF-8.
      if (typeof content === 'string') headers['content-type'] = `${type.split(';', 1)[0]}; charset=utf-8`
      return { status: response.status, headers, body: content }
    } catch {
      return {
        status: BAD_GATEWAY,
        body: 'The server isn’t responding.',
        headers: { 'content-type': 'text/plain' },
      }
    }
  }

  return {
    routes: [
      {
        pattern: `POST ${PREVIEW_PATH}session`,
        async respond({ json, caller }) {
          const url = URL.parse(readTextField(await json(), 'url'))
          if (!url || !/^https?:$/.test(url.protocol) || !LOOPBACK.has(url.hostname)) {
            throw new RequestError('Only servers on this computer can be shown.', { status: 403 })
          }
          try {
            await fetch(url, { method: 'HEAD', redirect: 'manual' })
          } catch {
            throw new RequestError('The server isn’t responding.', { status: BAD_GATEWAY })
          }
          const token = randomUUID()
          const expiresAt = clock.now() + SESSION_LIFETIME_MS
          const { deviceId } = caller!
          const { origin } = url
          // Refreshing a page starts a new session. It shares the cookies of the previous session, so that the user
          // stays logged in.
          const previous = sessions
            .values()
            .find(each => each.deviceId === deviceId && each.origin === origin)
          sessions.set(token, { deviceId, origin, expiresAt, cookies: previous?.cookies ?? new Map() })
          const previewPath = `${PREVIEW_PATH}${token}${url.pathname}${url.search}${url.hash}`
          return {
            body: { token, previewPath, originLabel: url.host, expiresAt: new Date(expiresAt).toISOString() },
          }
        },
      },
      ...METHODS.map(
        method =>
          ({
            pattern: `${method} ${PREVIEW_PATH}*`,
            isPublic: true,
            allowsSandboxedPages: true,
            respond: forwardRequest,
          }) as const,
      ),
    ],
    close: () => devServers.close(),
  }
}

function storeCookies(cookies: PreviewSession['cookies'], setCookieHeaders: string[]): void {
  for (const cookie of setCookieHeaders) {
    const [, name, value = ''] = /^([^=;]+)=([^;]*)/.exec(cookie) ?? []
    if (!name) continue
    const [, age] = /;\s*max-age=([^;]*)/i.exec(cookie) ?? []
    const [, expires = ''] = /;\s*expires=([^;]*)/i.exec(cookie) ?? []
    cookies.delete(name)
    // A cookie without "max-age" and "expires" never expires here.
    if (age === undefined ? !(Date.parse(expires) <= Date.now()) : Number(age) > 0) cookies.set(name, value)
    if (cookies.size > MAX_COOKIES) cookies.delete([...cookies.keys()][0]!)
  }
}

/** Makes URLs that start with a slash work in the preview: "/app.js" becomes `prefix` + "/app.js". */
function rewriteUrls(bytes: Buffer, type: string, origin: string, prefix: string): Buffer | string {
  if (/javascript/.test(type)) return rewriteScriptUrls(decodeWebText(bytes, type), prefix)
  if (/css/.test(type)) return rewriteStyleUrls(decodeWebText(bytes, type), prefix)
  if (!/html/.test(type)) return bytes
  const urlAttributePattern = `(<[a-z][^<>]*?\\s(?:src|href|action|poster)\\s*=\\s*["']?)(?:${RegExp.escape(origin)})?/(?!/)`
  const page = decodeWebText(bytes, type)
    .replace(new RegExp(urlAttributePattern, 'gi'), `$1${prefix}/`)
    .replace(
      /(<script\b[^>]*>)([\s\S]*?)(<\/script>)/gi,
      (_, start, script, end) => start + rewriteScriptUrls(script, prefix) + end,
    )
    .replace(/<style\b[^>]*>[\s\S]*?<\/style>/gi, style => rewriteStyleUrls(style, prefix))
    // Rewrites event handlers only inside tags, because code samples in the text must stay unchanged.
    .replace(/\son[a-z]+\s*=(?<=<[a-z][^<>]*)\s*(?:"[^"]*"|'[^']*')/gi, handler =>
      rewriteScriptUrls(handler, prefix),
    )
  const head = /<head[^>]*>/i.exec(page) ?? /<!doctype[^>]*>/i.exec(page)
  const at = head ? head.index + head[0].length : 0
  return guardedPage(
    `${page.slice(0, at)}<script>(${URL_REWRITE_SCRIPT})(${JSON.stringify(prefix)},${JSON.stringify(origin)})</script>${page.slice(at)}`,
  )
}

/**
 * Rewrites the URLs of imports and navigation in a script's source code, because they can't be intercepted while the
 * script runs.
 */
const rewriteScriptUrls = (script: string, prefix: string) =>
  script.replace(
    /(\bfrom\s*|(?<!@)\bimport\s*\(?\s*|(?:\blocation\.href|\b(?:window|document)\.location)\s*=\s*|\blocation\.(?:assign|replace)\(\s*)(["'`])\/(?!\/|api\/local-preview\/)/g,
    `$1$2${prefix}/`,
  )

const rewriteStyleUrls = (style: string, prefix: string) =>
  style.replace(/(url\(\s*["']?|@import\s+["'])\/(?!\/)/g, `$1${prefix}/`)

/** Runs in the page before the page's own scripts. Rewrites the URLs that those scripts request or add to the page. */
const URL_REWRITE_SCRIPT = `(prefix, origin) => {
  const rewriteUrl = url => {
    const text = String(url)
    const ownOrigin = [origin, location.origin].find(each => text === each || text.startsWith(each + '/'))
    const urlWithoutOrigin = ownOrigin ? text.slice(ownOrigin.length) || '/' : text
    return /^\\/(?!\\/)/.test(urlWithoutOrigin) && !urlWithoutOrigin.startsWith(prefix)
      ? prefix + urlWithoutOrigin
      : url
  }
  const { fetch } = window
  window.fetch = (url, ...rest) => fetch(rewriteUrl(url), ...rest)
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method, url, ...rest) {
    return open.call(this, method, rewriteUrl(url), ...rest)
  }
  const urlAttributes = ['src', 'srcset', 'href', 'action', 'formaction', 'poster', 'style']
  const rewriteCss = css =>
    String(css).replace(/(url\\(\\s*["']?|@import\\s+["'])([^"')]+)/g, (_, start, url) => start + rewriteUrl(url))
  const rewriteAttribute = (name, value) =>
    name === 'style'
      ? rewriteCss(value)
      : name === 'srcset'
        ? String(value).replace(/\\S+/g, rewriteUrl)
        : rewriteUrl(value)
  const { setAttribute } = Element.prototype
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, urlAttributes.includes(name) ? rewriteAttribute(name, value) : value)
  }
  for (const className of Object.getOwnPropertyNames(window).filter(name => /^HTML.*Element$/.test(name)))
    for (const name of urlAttributes) {
      const descriptor = Object.getOwnPropertyDescriptor(window[className].prototype, name)
      const set = function (value) { descriptor.set.call(this, rewriteAttribute(name, value)) }
      if (descriptor) Object.defineProperty(window[className].prototype, name, { ...descriptor, set })
    }
  // Elements that are created from HTML text, for example with innerHTML, bypass all of these functions.
  const unrewrittenElementSelectors = [
    'style,[style*="url("]',
    ...urlAttributes.map(
      name => '[' + name + '^="/"]:not([' + name + '^="' + prefix + '"]),[' + name + '^="' + origin + '"]',
    ),
  ]
  new MutationObserver(mutations => {
    const addedElements = mutations.flatMap(({ addedNodes }) => [...addedNodes]).filter(node => node.getAttribute)
    for (const element of addedElements.flatMap(node => [
      node,
      ...node.querySelectorAll(unrewrittenElementSelectors),
    ])) {
      const css = element.localName === 'style' ? element.textContent : ''
      if (rewriteCss(css) !== css) element.textContent = rewriteCss(css)
      for (const name of urlAttributes) {
        const value = element.getAttribute(name)
        if (value !== null && rewriteAttribute(name, value) !== value) element.setAttribute(name, value)
      }
    }
  }).observe(document, { childList: true, subtree: true })
  // The sandbox blocks new windows, so open links to the same server in this one.
  addEventListener('click', ({ target }) => {
    const link = target.closest?.('a[target^="_"]')
    if (link?.href.startsWith?.(location.origin + prefix)) link.removeAttribute('target')
  }, true)
}`
