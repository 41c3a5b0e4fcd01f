// Serves the HTTP routes of all areas and the browser app. Requests from pages of other sites are rejected.
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { headersOfOthers } from '@tarn/shared/pagesOfOthers'
import type { DesktopServerDependencies } from './desktopServer.ts'
import type { HttpRequest, HttpResponse, HttpRoute } from './endpoints.ts'
import type { SimulatedFault } from './faultInjector.ts'
import { asJsonObjectOrEmpty } from './fields.ts'
import { RequestError } from './requestError.ts'

const DEFAULT_MAX_BODY_BYTES = 1_000_000

export function serveHttpRequests(server: Server, dependencies: DesktopServerDependencies): void {
  server.on('request', (request, response) => {
    dependencies.faults.whenNotStalled(() => {
      respond(dependencies, request, response).catch(error => {
        console.error(error)
        response.destroy()
      })
    })
  })
}

/** Returns the CORS headers for the page that sent the request, or null if the request must be rejected. */
export function corsHeaders(
  request: IncomingMessage,
  isOurApp: (origin: string) => boolean,
): Record<string, string> | null {
  const { origin, host } = request.headers
  if (!origin || origin === `http://${host}` || origin === `https://${host}`) return {}
  if (!isOurApp(origin)) return null
  return {
    'access-control-allow-origin': origin,
    'access-control-allow-headers': 'authorization, content-type, cache-control, pragma, user-agent',
    'access-control-allow-methods': 'GET, POST, PUT, DELETE',
    'access-control-max-age': '600',
    vary: 'origin',
  }
}

/**
 * Returns null if the URL is invalid. Adds a host before parsing, because a path like "//a/b" would otherwise be read
 * as the host "a".
 */
export function parseRequestUrl(request: IncomingMessage): URL | null {
  const url = URL.parse(`http://desktop${request.url ?? '/'}`)
  try {
    decodeURIComponent(url?.pathname ?? '')
    return url
  } catch {
    return null
  }
}

async function respond(
  dependencies: DesktopServerDependencies,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const url = parseRequestUrl(request)
  // Browsers announce some requests with an OPTIONS request (a "preflight"). Look for the route of the request that
  // follows.
  const announcedMethod = request.method === 'OPTIONS' && request.headers['access-control-request-method']
  const method = request.method === 'HEAD' ? 'GET' : announcedMethod || (request.method ?? 'GET')
  const route = url && dependencies.service.findRoute(method, url.pathname)
  const allowedOriginHeaders =
    route?.allowsSandboxedPages && request.headers.origin === 'null'
      ? {
          'access-control-allow-origin': '*',
          // The wildcard doesn't cover the `authorization` header.
          'access-control-allow-headers': '*, authorization',
          'access-control-allow-methods': '*',
        }
      : corsHeaders(request, dependencies.authenticator.isOurApp)
  if (!allowedOriginHeaders) {
    response.writeHead(403).end()
    return
  }
  for (const [name, value] of Object.entries(allowedOriginHeaders)) response.setHeader(name, value)
  if (request.method === 'OPTIONS') {
    response.writeHead(204).end()
    return
  }
  if (!url) {
    response.writeHead(400).end()
    return
  }
  if (!route) {
    if (method === 'GET' && dependencies.webApp && !url.pathname.startsWith('/api/')) {
      dependencies.webApp(url, request, response)
    } else {
      response.writeHead(404).end()
    }
    return
  }

  const tag = `${method} ${url.pathname}`
  const fault = dependencies.faults.takeNextFault(tag)
  if (fault?.kind === 'unheard') {
    dependencies.logRequest(tag, 'lost')
    response.destroy()
    return
  }
  const result = await runRoute(dependencies, route, url, request, fault)
  dependencies.logRequest(tag, (result.status ?? 200) < 400 ? 'answered' : 'refused')
  if (fault?.kind === 'late') await dependencies.faults.simulateRequestDelay(fault.ms, tag)
  if (fault?.kind === 'unanswered') {
    response.destroy()
    return
  }
  const finalResult = route.allowsSandboxedPages
    ? { ...result, headers: withSandbox(result.headers, request.headers.host) }
    : result
  const options = {
    isCutOff: fault?.kind === 'cut',
    isHeadOnly: request.method === 'HEAD',
    range: request.headers.range,
  }
  dependencies.faults.whenNotStalled(() => writeResponse(response, finalResult, options))
}

/**
 * Isolates content that wasn't made by us from the app's origin and from other hosts. Only HTML pages may run scripts,
 * because `guardedPage` restricts what their scripts can do.
 */
function withSandbox(headers: Record<string, string> = {}, host = ''): Record<string, string> {
  // In Safari, 'self' matches nothing if the page has no origin, so the host is added.
  const ownPolicy = headers['content-security-policy']?.replaceAll("'self'", `'self' http://${host}`)
  const isPage = /^text\/html\b/i.test(headers['content-type'] ?? '')
  const sandbox = isPage ? 'sandbox allow-scripts allow-forms allow-modals' : 'sandbox'
  return {
    ...headersOfOthers(),
    ...headers,
    'content-security-policy': ownPolicy ? `${sandbox}, ${ownPolicy}` : sandbox,
  }
}

async function runRoute(
  dependencies: DesktopServerDependencies,
  route: HttpRoute,
  url: URL,
  request: IncomingMessage,
  fault: SimulatedFault | null,
): Promise<HttpResponse> {
  try {
    if (fault?.kind === 'refused') throw new RequestError(fault.message, { status: 503, ...fault.details })
    const caller = dependencies.authenticator.authenticate(request)
    if (!caller && !route.isPublic) return { status: 401, body: { message: 'Not paired.' } }
    const httpRequest: HttpRequest = {
      url,
      request,
      caller,
      body: (limit = DEFAULT_MAX_BODY_BYTES) => readBody(request, limit),
      async json(limit = DEFAULT_MAX_BODY_BYTES) {
        try {
          return asJsonObjectOrEmpty(JSON.parse((await readBody(request, limit)).toString('utf8')))
        } catch (error) {
          throw error instanceof RequestError ? error : new RequestError('The body is not JSON.')
        }
      },
    }
    return await route.respond(httpRequest)
  } catch (error) {
    if (error instanceof RequestError) {
      return { status: error.details.status ?? 400, body: { message: error.message } }
    }
    // Don't log an error if the phone has closed the connection during its request.
    if (!request.destroyed) console.error(error)
    return { status: 500, body: { message: 'Something went wrong on the computer.' } }
  }
}

interface WriteOptions {
  isCutOff: boolean
  isHeadOnly: boolean
  range: string | undefined
}

function writeResponse(response: ServerResponse, httpResponse: HttpResponse, options: WriteOptions): void {
  const { status = 200, headers = {}, body } = httpResponse
  const isSentAsIs = body === undefined || typeof body === 'string' || Buffer.isBuffer(body)
  const content = Buffer.from(isSentAsIs ? (body ?? '') : JSON.stringify(body))
  const part = status === 200 && Buffer.isBuffer(body) ? parseRange(content.length, options.range) : null
  const bytes = part ? content.subarray(part.from, part.to + 1) : content
  response.writeHead(part ? 206 : status, {
    ...(!isSentAsIs && { 'content-type': 'application/json' }),
    ...(part && { 'content-range': `bytes ${part.from}-${part.to}/${content.length}` }),
    'content-length': bytes.length,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
  })
  if (options.isHeadOnly) response.end()
  else if (options.isCutOff) response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy())
  else response.end(bytes)
}

/** Parses the `Range` header. Phones request videos in parts, and can't play a video that is sent as a whole. */
function parseRange(length: number, range = ''): { from: number; to: number } | null {
  const [, first = '', last = ''] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? []
  const from = Number(first)
  const to = Math.min(length - 1, last ? Number(last) : length - 1)
  return first && from <= to ? { from, to } : null
}

function readBody(request: IncomingMessage, limit: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = []
    let length = 0
    request.on('data', (chunk: Buffer) => {
      length += chunk.length
      // After the limit, keep reading but discard the data. The phone can read the error only after it has sent the
      // complete body.
      if (length <= limit) chunks.push(chunk)
      else chunks.length = 0
    })
    request.on('end', () => {
      if (length > limit) reject(new RequestError('Too large.', { status: 413 }))
      else resolve(Buffer.concat(chunks))
    })
    request.on('close', () => reject(new RequestError('The connection broke.')))
    request.on('error', reject)
  })
}
