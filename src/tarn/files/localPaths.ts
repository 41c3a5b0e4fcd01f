// Parses paths in an agent's text. A path on the computer may be a POSIX path, start with a drive letter, or name a
// network share.
import { extensionsOf, FILE_TYPES } from '@tarn/shared/fileTypes'
import { extensionOf, fileNameOf } from './fileKind'

export interface PathAndLine {
  path: string
  line?: number
}

const KNOWN_FILE_NAMES: ReadonlySet<string> = new Set([
  'makefile',
  'dockerfile',
  'gemfile',
  'license',
  'license.md',
  'license.txt',
  'readme',
  'readme.md',
  'package.json',
  'tsconfig.json',
  'cargo.toml',
  'requirements.txt',
  'pyproject.toml',
  '.env',
  '.gitignore',
])

/** Extensions of files that agents create and that users may want to open. */
export const AGENT_OUTPUT_EXTENSIONS: ReadonlySet<string> = new Set([
  ...FILE_TYPES.filter(({ kind }) => kind).flatMap(extensionsOf),
  ...`xlsm ts tsx mts cts js jsx mjs cjs py pyi rs go java kt kts c cc cpp cxx h hpp cs rb php swift sh bash zsh
  fish ps1 psm1 psd1 bat cmd sql graphql gql css scss sass less json jsonc json5 yaml yml toml ini conf cfg xml
  vue svelte astro env lock ipynb tex srt vtt`.split(/\s+/),
])

const DRIVE_PREFIX = /^[A-Za-z]:[\\/]/

/** Matches the first slash of "/C:/a.ts", which comes from a file URL. The colon may still be encoded. */
const SLASH_BEFORE_DRIVE = /^\/(?=[a-z](?::|%3a)[\\/])/i

/** Matches the separators at the end of a path. The lookbehind avoids quadratic time for long runs of separators. */
export const TRAILING_SEPARATORS = /(?<![\\/])[\\/]+$/

/** Stricter than `isAbsolutePath`: false for "//host/share", and for "\\host" without a share. */
export function isAbsoluteLocalPath(path: string): boolean {
  return DRIVE_PREFIX.test(path) || /^\/(?!\/)/.test(path) || /^\\\\[^\\]+\\[^\\]/.test(path)
}

/** Returns a key for comparing paths. Two paths refer to the same file if their keys are equal. */
export function pathComparisonKey(path: string): string {
  const key = path.replace(/\\/g, '/')
  return hasDriveLetter(path) ? key.toLowerCase() : key
}

export function hasDriveLetter(path: string): boolean {
  return /^[A-Za-z]:/.test(path)
}

/** Returns null if the text isn't a file URL. */
export function pathFromFileUrl(text: string): string | null {
  if (!/^file:\/\//i.test(text)) return null
  return text
    .slice('file://'.length)
    .replace(/^localhost/i, '')
    .replace(SLASH_BEFORE_DRIVE, '')
}

export function decodeUriComponentIfValid(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** True for "mailto:a" and web addresses, false for "notes.md:12", "notes.md:12-20" and "C:\x". */
export function hasExternalUriScheme(text: string): boolean {
  const textAfterScheme = /^[A-Za-z][A-Za-z0-9+.-]*:(.*)$/.exec(text)?.[1]
  if (textAfterScheme === undefined || DRIVE_PREFIX.test(text)) return false
  // The number in "sms:555-1234" looks like a range of lines.
  if (/^(?:sms|tel):/i.test(text)) return true
  return !/^\d+(?::\d+)?(?:-\d+(?::\d+)?)?(?:#.*)?$/.test(textAfterScheme)
}

const parseLineNumber = (digits: string | undefined) => {
  const line = Number(digits)
  return Number.isFinite(line) && line >= 1 ? line : undefined
}

const LINE_ANCHOR = /#L(\d+)(?:C\d+)?(?:-L\d+(?:C\d+)?)?$/i
const EXTENSION_BEFORE_ANCHOR = /[^/\\#]\.\w+(?=((?::\d+(?::\d+)?(?:-\d+(?::\d+)?)?)?)(?:#|$))/g
const LINE_SUFFIX = /:(\d+)(?::\d+)?(?:-\d+(?::\d+)?)?$/

/**
 * Splits texts such as "src/app.py:12:5", "src/app.py:12-20" and "notes.md#L4-L9" into path and first line. If a text
 * has both forms, the line after "#" is used.
 */
export function stripPathPosition(pathWithPosition: string): PathAndLine {
  let path = pathWithPosition.trim().replace(SLASH_BEFORE_DRIVE, '')
  const anchor = LINE_ANCHOR.exec(path)
  let line = parseLineNumber(anchor?.[1])
  if (anchor) path = path.slice(0, anchor.index)
  // Cut off any other anchor, such as "#intro" in "notes.md#intro". A "#" before the file extension belongs to the
  // name, as in "C#/Invoice #3.pdf". If the name has no extension, the anchor begins at the first "#" after the folder.
  else if (path.includes('#')) {
    const files = [...path.matchAll(EXTENSION_BEFORE_ANCHOR)].map(({ 0: file, 1: position = '', index }) => ({
      isKnown: AGENT_OUTPUT_EXTENSIONS.has(extensionOf(file)),
      end: index + file.length + position.length,
    }))
    const file = files.find(({ isKnown }) => isKnown) ?? files.find(({ end }) => path[end] === '#')
    const anchorInName = /#.*/s.exec(fileNameOf(path))?.[0] ?? ''
    path = path.slice(0, file?.end ?? path.length - anchorInName.length)
  }
  const suffix = LINE_SUFFIX.exec(path)
  if (suffix) {
    line ??= parseLineNumber(suffix[1])
    path = path.slice(0, suffix.index)
  }
  return line === undefined ? { path } : { path, line }
}

/**
 * Removes a query from the path of a file, as in "notes.md?raw=1". Agents copy such paths from web pages. A question
 * mark before the file extension belongs to the name, as in "What next?.md".
 */
export function withoutUrlQuery(text: string): string {
  const [path = ''] = text.split(/\?(?:[\w&-]+=|v?[\d.]+$)/, 1)
  const query = path.indexOf('?', path.lastIndexOf('.'))
  return query < 0 ? path : path.slice(0, query)
}

/** Returns the path that a link or mention refers to, or null if the target isn't a file on the computer. */
export function localPath(linkTarget: string): string | null {
  const text = linkTarget.trim()
  if (!text || text.startsWith('#')) return null
  const filePath = pathFromFileUrl(text)
  if (filePath === null && (text.startsWith('//') || hasExternalUriScheme(text))) return null
  return stripPathPosition(withoutUrlQuery(decodeUriComponentIfValid(filePath ?? text))).path || null
}

/**
 * Whether the path seems to name a file, judging by its name and extension. An unknown extension only counts if the
 * path has a folder.
 */
export function looksLikeKnownOutputFile(pathFromAgent: string): boolean {
  const { path } = stripPathPosition(pathFromAgent)
  if (KNOWN_FILE_NAMES.has(fileNameOf(path).toLowerCase())) return true
  const extension = extensionOf(path)
  if (AGENT_OUTPUT_EXTENSIONS.has(extension)) return true
  return /[\\/]/.test(path) && /^[a-z][a-z0-9+-]{0,11}$/.test(extension)
}
