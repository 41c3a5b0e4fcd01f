// The HTTP side: routes of the areas, the browser app, and nothing for the pages of other sites.
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { headersOfOthers } from '@tarn/shared/pagesOfOthers'
import type { HttpAnswer, HttpQuestion, Route } from './area.ts'
import type { Inside } from './door.ts'
import { fieldsOf } from './fields.ts'
import { Refusal } from './refusal.ts'
import type { Fault } from './trouble.ts'

const JSON_LIMIT = 1_000_000

export function answerHttp(server: Server, side: Inside): void {
  server.on('request', (request, response) => {
    side.trouble.whenAwake(() => {
      answer(side, request, response).catch(error => {
        console.error(error)
        response.destroy()
      })
    })
  })
}

/** What a page of another origin may do; null when it gets no answer at all. */
export function headersForOrigin(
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

/** Null when nobody could have meant it. "//" is an address like any other, and no name of another host. */
export function addressOf(request: IncomingMessage): URL | null {
  const url = URL.parse(`http://desktop${request.url ?? '/'}`)
  try {
    decodeURIComponent(url?.pathname ?? '')
    return url
  } catch {
    return null
  }
}

async function answer(side: Inside, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = addressOf(request)
  // Before it sends more than a form could, a browser asks whether it may.
  const meant = request.method === 'OPTIONS' && request.headers['access-control-request-method']
  const method = request.method === 'HEAD' ? 'GET' : meant || (request.method ?? 'GET')
  const route = url && side.service.route(method, url.pathname)
  const origin =
    route?.framed && request.headers.origin === 'null'
      ? {
          'access-control-allow-origin': '*',
          // The star leaves that one out.
          'access-control-allow-headers': '*, authorization',
          'access-control-allow-methods': '*',
        }
      : headersForOrigin(request, side.keeper.isOurApp)
  if (!origin) {
    response.writeHead(403).end()
    return
  }
  for (const [name, value] of Object.entries(origin)) response.setHeader(name, value)
  if (request.method === 'OPTIONS') {
    response.writeHead(204).end()
    return
  }
  if (!url) {
    response.writeHead(400).end()
    return
  }
  if (!route) {
    if (method === 'GET' && side.webApp && !url.pathname.startsWith('/api/')) {
      side.webApp(url, request, response)
    } else {
      response.writeHead(404).end()
    }
    return
  }

  const tag = `${method} ${url.pathname}`
  const fault = side.trouble.next(tag)
  if (fault?.kind === 'unheard') {
    side.note(tag, 'lost')
    response.destroy()
    return
  }
  const result = await resultOf(side, route, url, request, fault)
  side.note(tag, (result.status ?? 200) < 400 ? 'answered' : 'refused')
  if (fault?.kind === 'late') await side.trouble.wait(fault.ms, tag)
  if (fault?.kind === 'unanswered') {
    response.destroy()
    return
  }
  const given = route.framed
    ? { ...result, headers: sandboxed(result.headers, request.headers.host) }
    : result
  const how = {
    cut: fault?.kind === 'cut',
    headOnly: request.method === 'HEAD',
    range: request.headers.range,
  }
  write(response, given, how)
}

/**
 * A page that somebody else made has no part of the app's origin, in a tab of its own either, and reaches no other
 * host. Only what was given its guard has scripts: a drawing, say, is a page too.
 */
function sandboxed(headers: Record<string, string> = {}, host = ''): Record<string, string> {
  // To Safari, a page without an origin has nothing of its own.
  const own = headers['content-security-policy']?.replaceAll("'self'", `'self' http://${host}`)
  const isPage = /^text\/html\b/i.test(headers['content-type'] ?? '')
  const sandbox = isPage ? 'sandbox allow-scripts allow-forms allow-modals' : 'sandbox'
  return {
    ...headersOfOthers(),
    ...headers,
    'content-security-policy': own ? `${sandbox}, ${own}` : sandbox,
  }
}

async function resultOf(
  side: Inside,
  route: Route,
  url: URL,
  request: IncomingMessage,
  fault: Fault | null,
): Promise<HttpAnswer> {
  try {
    if (fault?.kind === 'refused') throw new Refusal(fault.message, { status: 503, ...fault.details })
    const caller = side.keeper.callerOf(request)
    if (!caller && !route.open) return { status: 401, body: { message: 'Not paired.' } }
    const question: HttpQuestion = {
      url,
      request,
      caller,
      body: (limit = JSON_LIMIT) => readBody(request, limit),
      async json(limit = JSON_LIMIT) {
        try {
          return fieldsOf(JSON.parse((await readBody(request, limit)).toString('utf8')))
        } catch (error) {
          throw error instanceof Refusal ? error : new Refusal('The body is not JSON.')
        }
      },
    }
    return await route.answer(question)
  } catch (error) {
    if (error instanceof Refusal) {
      return { status: error.details.status ?? 400, body: { message: error.message } }
    }
    // A phone that went away in the middle of its request is nothing to report.
    if (!request.destroyed) console.error(error)
    return { status: 500, body: { message: 'Something went wrong on the computer.' } }
  }
}

interface HowToWrite {
  cut: boolean
  headOnly: boolean
  range: string | undefined
}

function write(response: ServerResponse, answer: HttpAnswer, how: HowToWrite): void {
  const { status = 200, headers = {}, body } = answer
  const plain = body === undefined || typeof body === 'string' || Buffer.isBuffer(body)
  const whole = Buffer.from(plain ? (body ?? '') : JSON.stringify(body))
  const part = status === 200 && Buffer.isBuffer(body) ? partOf(whole.length, how.range) : null
  const bytes = part ? whole.subarray(part.from, part.to + 1) : whole
  response.writeHead(part ? 206 : status, {
    ...(!plain && { 'content-type': 'application/json' }),
    ...(part && { 'content-range': `bytes ${part.from}-${part.to}/${whole.length}` }),
    'content-length': bytes.length,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
  })
  if (how.headOnly) response.end()
  else if (how.cut) response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy())
  else response.end(bytes)
}

/** Players of phones ask for a video piece by piece, and play none that comes whole. */
function partOf(length: number, range = ''): { from: number; to: number } | null {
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
      // Read on without keeping it: a phone only hears the refusal once its upload is through.
      if (length <= limit) chunks.push(chunk)
      else chunks.length = 0
    })
    request.on('end', () => {
      if (length > limit) reject(new Refusal('Too large.', { status: 413 }))
      else resolve(Buffer.concat(chunks))
    })
    request.on('close', () => reject(new Refusal('The connection broke.')))
    request.on('error', reject)
  })
}
