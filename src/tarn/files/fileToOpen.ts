// Finds the file to open when the user taps a file name in a chat. Relative names are matched with the known paths of
// the turn.
import type { FileScope } from '../conversation/conversationTypes'
import { fileNameOf } from './fileKind'
import {
  decodeUriComponentIfValid,
  hasDriveLetter,
  isAbsoluteLocalPath,
  looksLikeKnownOutputFile,
  type PathAndLine,
  pathComparisonKey,
  pathFromFileUrl,
  stripPathPosition,
  TRAILING_SEPARATORS,
  withoutUrlQuery,
} from './localPaths'
import type { FileMention } from './locateFile'

interface FileToOpen extends PathAndLine {
  /** The name as written in the text. Present only if the folder of `path` is a guess. */
  named?: string
  /** Present only for links to a conversation's output. */
  threadId?: string
}

/** Parameters of the "/file" route. */
export interface FileRouteParams {
  path: string
  named?: string
  line?: string
  projectId?: string
  worktreePath?: string
  threadId?: string
}

interface FileOpenOptions {
  knownAbsolutePaths?: readonly string[]
  explicitLine?: number
  /** The file name as the reply wrote it. Only set if the target is a guess. */
  named?: string
  projectId?: string
  worktreePath?: string
  threadId?: string
}

/** Parses a link to the desktop's "/api/thread-output". Returns null for any other text. */
export function parseThreadOutputLink(text: string): FileToOpen | null {
  if (!text.includes('?') || !(text.includes('thread-output') || text.includes('THREAD-OUTPUT'))) return null
  const link = /^(?:https?:\/\/[^/?#]+)?\/api\/thread-output\?([^#]*)(#.*)?$/i.exec(text.trim())
  if (!link) return null
  const query = new URLSearchParams(link[1])
  const file = (query.get('file') ?? query.get('path') ?? '').trim()
  if (!file) return null
  const target = stripPathPosition(file + (link[2] ?? ''))
  if (!target.path) return null
  const threadId = query.get('threadId')?.trim()
  return threadId ? { ...target, threadId } : target
}

/**
 * Returns the project, folder and chat to which the path in a link to a chat's output belongs. A relative path belongs
 * to the folder of the linked chat, not to that of the chat that contains the link.
 */
export function threadOutputScope({ path, threadId }: FileToOpen, currentScope: FileScope): FileScope {
  if (!threadId || threadId === currentScope.threadId) return currentScope
  return isAbsoluteLocalPath(path) ? { ...currentScope, threadId } : { threadId }
}

/** The known paths of a turn, sorted into files and folders so that mentions can be looked up quickly. */
export class FilePathIndex {
  // Maps each file name in lower case to the files with that name, by path. So a mention is only compared with files of
  // the same name.
  readonly #files = new Map<string, Map<string, string>>()
  readonly #folders = new Map<string, string>()

  constructor(paths: Iterable<string>) {
    for (const rawPath of paths) {
      const path = stripPathPosition(rawPath).path.trim()
      if (!isAbsoluteLocalPath(path)) continue
      if (!/[\\/]$/.test(path) && looksLikeKnownOutputFile(path)) {
        const name = fileNameOf(path).toLowerCase()
        const namesakes = this.#files.get(name) ?? new Map<string, string>()
        this.#files.set(name, namesakes.set(pathComparisonKey(path), path))
        continue
      }
      const folder = path.length > 3 ? path.replace(TRAILING_SEPARATORS, '') : path
      const key = pathComparisonKey(folder)
      if (!this.#folders.has(key)) this.#folders.set(key, folder)
    }
  }

  get isEmpty(): boolean {
    return this.#files.size === 0 && this.#folders.size === 0
  }

  has(path: string): boolean {
    return this.#files.get(fileNameOf(path).toLowerCase())?.has(pathComparisonKey(path)) === true
  }

  /**
   * Returns the known file whose path ends with `mention`, if there is exactly one. Otherwise, adds the mention to the
   * only known folder, or returns it unchanged.
   */
  resolveMention(mention: string): string {
    const asWritten = mention.trim()
    if (!asWritten || this.isEmpty || isAbsoluteLocalPath(asWritten)) return asWritten
    const relative = asWritten.replace(/^(?:(?:\.{3}|…)\/+)+/, '').replace(/^(?:\.[\\/])+/, '')
    if (!relative || relative.includes('\0') || relative.split(/[\\/]/).includes('..')) return asWritten

    const posixPath = relative.replace(/\\/g, '/')
    const lowerCasePath = posixPath.toLowerCase()
    const matches: string[] = []
    for (const [key, path] of this.#files.get(fileNameOf(lowerCasePath)) ?? []) {
      const suffix = hasDriveLetter(path) ? lowerCasePath : posixPath
      if (key === suffix || key.endsWith(`/${suffix}`)) matches.push(path)
    }
    const [folder] = this.#folders.values()
    if (matches.length === 1 && matches[0]) return matches[0]
    return folder !== undefined && this.#folders.size === 1 ? joinWithDirectory(folder, relative) : asWritten
  }
}

function joinWithDirectory(folder: string, relative: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/'
  const inside = relative.replace(/^[\\/]+/, '').replace(/[\\/]/g, separator)
  return folder.replace(TRAILING_SEPARATORS, '') + separator + inside
}

/**
 * Finds the file that a reply mentions. `touchedPaths` were used in the turn, while `knownPaths` may only be mentioned.
 * If the file's location is only a guess, the result also contains the name as written.
 */
export function resolveFileMention(
  mentionedName: string,
  touchedPaths: FilePathIndex,
  knownPaths: FilePathIndex,
): FileMention {
  const path = touchedPaths.resolveMention(mentionedName)
  return touchedPaths.has(path) || knownPaths.has(mentionedName)
    ? { path }
    : { path: knownPaths.resolveMention(mentionedName), named: mentionedName }
}

/** Completes a relative path if `knownPaths` show where the file is. Otherwise, returns the path as written. */
export function resolveKnownAbsolutePath(path: string, knownPaths: readonly string[]): string {
  return new FilePathIndex(knownPaths).resolveMention(path)
}

/** Parses the target of a link or mention. `explicitLine` takes precedence over a line in the target. */
export function parseFileOpenTarget(
  pathOrLink: string,
  knownPaths: readonly string[] = [],
  explicitLine?: number,
): FileToOpen {
  const link = parseThreadOutputLink(pathOrLink)
  const parsed = link ?? stripPathPosition(decodeTarget(pathOrLink.trim()))
  const path = resolveKnownAbsolutePath(parsed.path, knownPaths)
  const line =
    explicitLine && explicitLine > 0 && Number.isFinite(explicitLine) ? Math.floor(explicitLine) : parsed.line
  return {
    path,
    ...(path !== parsed.path && { named: parsed.path }),
    ...(line !== undefined && { line }),
    ...(link?.threadId && { threadId: link.threadId }),
  }
}

function decodeTarget(text: string): string {
  const filePath = pathFromFileUrl(text)
  return filePath === null ? withoutUrlQuery(text) : decodeUriComponentIfValid(filePath)
}

export function fileOpenRouteParams(pathOrLink: string, options: FileOpenOptions = {}): FileRouteParams {
  const output = parseThreadOutputLink(pathOrLink)
  const { projectId, worktreePath, threadId } = output ? threadOutputScope(output, options) : options
  const knownPaths = threadId === options.threadId ? options.knownAbsolutePaths : []
  const {
    path,
    named = options.named,
    line,
  } = parseFileOpenTarget(pathOrLink, knownPaths, options.explicitLine)
  return {
    ...(projectId && { projectId }),
    path,
    ...(named && named !== path && { named }),
    ...(line !== undefined && { line: String(line) }),
    ...(worktreePath && { worktreePath }),
    ...(threadId && { threadId }),
  }
}

export function localPreviewRouteParams(url: string, threadId?: string): { url: string; threadId?: string } {
  return threadId ? { url, threadId } : { url }
}
