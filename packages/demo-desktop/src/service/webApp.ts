// Serves the built browser app. Paths without a file extension get its start page, because the app handles them itself.
import { createReadStream, readFileSync, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import path from 'node:path'
import { pipeline } from 'node:stream'
import { createGzip } from 'node:zlib'
import { headersOfOthers, LIBRARIES } from '@tarn/shared/pagesOfOthers'
import { mimeTypeOf } from '../machine/mimeTypes.ts'

/** Additional script sources for HTML that an agent wrote. */
const FRAME_SCRIPT_SOURCES = ` 'unsafe-eval' blob: ${LIBRARIES.join(' ')}`

/**
 * Cache for built files, which never change. Tests start many desktops in one process, and each of them serves the same
 * megabytes.
 */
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
    // The names of built files contain a hash of their content, so browsers may cache them forever. The start page must
    // always be loaded again.
    const isBuilt = requestedFile !== null && url.pathname.startsWith('/_expo/static/')
    const mimeType = mimeTypeOf(file)
    // Within the same computer, sending a file takes less time than compressing it.
    const isLocal = request.socket.remoteAddress === '127.0.0.1'
    const acceptsGzip = /\bgzip\b/.test(String(request.headers['accept-encoding']))
    const shouldCompress = !isLocal && acceptsGzip && /text|json|svg|wasm/.test(mimeType)
    /**
     * Whether this page embeds HTML that an agent wrote. The embedded HTML inherits the security policy of this page.
     */
    const isTextFrame = url.pathname === '/frame.html' && url.search === '?text'
    response.writeHead(200, {
      'content-type': mimeType,
      'cache-control': isBuilt ? 'max-age=31536000, immutable' : 'no-cache',
      // The other directives are in a meta tag of the page itself.
      'content-security-policy': `frame-ancestors 'self'; script-src 'self' 'unsafe-inline'${isTextFrame ? FRAME_SCRIPT_SOURCES : ''}`,
      'x-content-type-options': 'nosniff',
      ...(isTextFrame && headersOfOthers({ libraries: true })),
      ...(shouldCompress && { 'content-encoding': 'gzip' }),
    })
    const ignoreError = () => {}
    if (shouldCompress) pipeline(createReadStream(file), createGzip({ level: 5 }), response, ignoreError)
    else if (isBuilt) response.end(readBuiltFile(file))
    else pipeline(createReadStream(file), response, ignoreError)
  }
}

function readBuiltFile(file: string): Buffer {
  const bytes = builtFiles.get(file) ?? readFileSync(file)
  builtFiles.set(file, bytes)
  return bytes
}

function findFile(root: string, urlPath: string): string | null {
  try {
    const file = path.join(root, decodeURIComponent(urlPath))
    return file.startsWith(root + path.sep) && statSync(file).isFile() ? file : null
  } catch {
    // The file doesn't exist, its name is too long, or the address is invalid.
    return null
  }
}
