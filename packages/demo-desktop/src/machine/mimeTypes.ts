// What files go out as over HTTP.
import path from 'node:path'
import { fileTypeOf } from '@tarn/shared/fileTypes'

/** What only web pages ask for. */
const OF_PAGES: ReadonlyMap<string, string> = new Map([
  ['css', 'text/css'],
  ['js', 'text/javascript'],
  ['mjs', 'text/javascript'],
  ['map', 'application/json'],
  ['ico', 'image/x-icon'],
  ['ttf', 'font/ttf'],
  ['woff2', 'font/woff2'],
  ['wasm', 'application/wasm'],
])

export function mimeTypeOf(file: string): string {
  const end = path.extname(file).slice(1).toLowerCase()
  const type = OF_PAGES.get(end) ?? fileTypeOf(end)?.mimeType ?? 'application/octet-stream'
  return type.startsWith('text/') ? `${type}; charset=utf-8` : type
}
