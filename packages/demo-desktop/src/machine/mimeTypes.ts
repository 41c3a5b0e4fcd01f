// MIME types of files that are sent over HTTP.
import path from 'node:path'
import { fileTypeOf } from '@tarn/shared/fileTypes'

/** MIME types, by file extension, of files that only web pages request. */
const WEB_ASSET_TYPES: ReadonlyMap<string, string> = new Map([
  ['css', 'text/css'],
  ['js', 'text/javascript'],
  ['mjs', 'text/javascript'],
  ['map', 'application/json'],
  ['ico', 'image/x-icon'],
  ['ttf', 'font/ttf'],
  ['woff2', 'font/woff2'],
  ['wasm', 'application/wasm'],
])

export function mimeTypeOf(fileName: string): string {
  const extension = path.extname(fileName).slice(1).toLowerCase()
  const type = WEB_ASSET_TYPES.get(extension) ?? fileTypeOf(extension)?.mimeType ?? 'application/octet-stream'
  return type.startsWith('text/') ? `${type}; charset=utf-8` : type
}
