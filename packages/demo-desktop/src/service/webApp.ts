// Serves the built browser app: its files as they are, and its first page for every address of the app.
import { createReadStream, readFileSync, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import path from 'node:path'
import { pipeline } from 'node:stream'
import { createGzip } from 'node:zlib'
import { headersOfOthers, LIBRARIES } from '@tarn/shared/pagesOfOthers'
import { mimeTypeOf } from '../machine/mimeTypes.ts'

/** Where scripts of a page that an agent wrote may come from, too. */
const FRAME_SCRIPT_SOURCES = ` 'unsafe-eval' blob: ${LIBRARIES.join(' ')}`

/** Files that never change: each desktop of a process is asked for the same megabytes. */
const builtFiles = new Map<string, Buffer>()

export function createWebAppHandler(folder: string) {
  const root = path.resolve(folder)
  return (url: URL, request: IncomingMessage, response: ServerResponse): void => {
    const requestedFile = findFile(root, url.pathname)
    const file = requestedFile ?? (path.extname(url.pathname) ? null : findFile(root, '/index.html'))
    if (!file) {
      response.writeHead(404).end()
      return
    }
    // Built files carry their content's mark in their name; the first page must always be fresh.
    const isBuilt = requestedFile !== null && url.pathname.startsWith('/_expo/static/')
    const kind = mimeTypeOf(file)
    // Within one computer the way is shorter than the packing.
    const isLocal = request.socket.remoteAddress === '127.0.0.1'
    const acceptsGzip = /\bgzip\b/.test(String(request.headers['accept-encoding']))
    const shouldCompress = !isLocal && acceptsGzip && /text|json|svg|wasm/.test(kind)
    /** The page in which texts of others stand; they take over what holds it. */
    const isTextFrame = url.pathname === '/frame.html' && url.search === '?text'
    response.writeHead(200, {
      'content-type': kind,
      'cache-control': isBuilt ? 'max-age=31536000, immutable' : 'no-cache',
      // The rest stands in the page itself.
      'content-security-policy': `frame-ancestors 'self'; script-src 'self' 'unsafe-inline'${isTextFrame ? FRAME_SCRIPT_SOURCES : ''}`,
      'x-content-type-options': 'nosniff',
      ...(isTextFrame && headersOfOthers({ libraries: true })),
      ...(shouldCompress && { 'content-encoding': 'gzip' }),
    })
    const done = () => {}
    if (shouldCompress) pipeline(createReadStream(file), createGzip({ level: 5 }), response, done)
    else if (isBuilt) response.end(readBuiltFile(file))
    else pipeline(createReadStream(file), response, done)
  }
}

function readBuiltFile(file: string): Buffer {
  const bytes = builtFiles.get(file) ?? readFileSync(file)
  builtFiles.set(file, bytes)
  return bytes
}

function findFile(root: string, address: string): string | null {
  let name: string
  try {
    name = decodeURIComponent(address)
  } catch {
    return null
  }
  const file = path.join(root, name)
  if (!file.startsWith(root + path.sep) || name.includes('\0')) return null
  return statSync(file, { throwIfNoEntry: false })?.isFile() ? file : null
}
