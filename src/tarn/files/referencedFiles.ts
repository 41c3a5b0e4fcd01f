// Finds the files that an agent mentions in its replies: links, code spans, bare paths and relative names.
import type { FileEntry, FilePathRef, FileScope, Turn } from '@/tarn/conversation/conversationTypes'
import { createMemo } from '@/tarn/memo'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { extensionOf, fileKind, fileNameOf, fileViewer } from './fileKind'
import { FilePathIndex, parseThreadOutputLink, resolveFileMention, threadOutputScope } from './fileToOpen'
import {
  AGENT_OUTPUT_EXTENSIONS,
  decodeUriComponentIfValid,
  hasExternalUriScheme,
  isAbsoluteLocalPath,
  localPath,
  looksLikeKnownOutputFile,
  pathComparisonKey,
  pathFromFileUrl,
  stripPathPosition,
  TRAILING_SEPARATORS,
  withoutUrlQuery,
} from './localPaths'
import { type MarkdownLinkMatch, MarkdownLinkReader } from './markdownLinkReader'

/** The project and thread of the reply, and the known paths of its turn. */
interface MentionScope extends FileScope {
  knownAbsolutePaths?: readonly string[]
  /**
   * The paths in `knownAbsolutePaths` that the turn actually used, rather than only mentioned. Defaults to all of them.
   */
  touched?: readonly string[]
}

const KNOWN_ROOTS: ReadonlySet<string> = new Set(
  'Users home tmp var etc opt mnt Volumes private root'.split(' '),
)

const CODE_SPAN = /`([^`\n]+)`/g
const WEB_ADDRESS = /https?:\/\/\S*/gi

// A path starts at the beginning of the text or after a space, colon, quote or bracket. It ends before the next space,
// quote or bracket. Chinese punctuation counts, too.
const DRIVE_PATH = /(?:^|[\s(:：'"[（【「《])([A-Za-z]:[\\/][^\s`'"<>()[\]，。；！？、：）】」》]+)/g
const ROOTED_PATH =
  /(?:^|[\s(:：'"[（【「《])(\/(?:Users|home|tmp|var|etc|opt|mnt|Volumes|private|root)\/[^\s`'"<>()[\]，。；！？、：）】」》]+)/g
const RELATIVE_FILE =
  /(?:^|[\s(:：'"[（【「《、，。；])((?:\.{1,2}[\\/])?(?:[\p{L}\p{N}_-]+[\\/])*[\p{L}\p{N}_-]+(?:\.[\p{L}\p{N}_+-]+)+(?::\d+(?::\d+)?)?)/gu

/**
 * Matches punctuation that ends the sentence, not the path. The lookbehind avoids quadratic time for long runs of
 * punctuation.
 */
const TRAILING_PUNCTUATION = /(?<![,.;:!?])[,.;:!?]+$/

interface Link extends MarkdownLinkMatch {
  start: number
  isPicture: boolean
}

/** Finds all markdown links. A regular expression would be slow for texts with many unclosed brackets. */
function findLinks(text: string): Link[] {
  const links: Link[] = []
  const linkReader = new MarkdownLinkReader(text)
  let open = text.indexOf('[')
  while (open >= 0) {
    const link = linkReader.linkAt(open)
    const isPicture = text[open - 1] === '!'
    if (link) links.push({ ...link, start: isPicture ? open - 1 : open, isPicture })
    open = text.indexOf('[', link ? link.end : open + 1)
  }
  return links
}

function replaceLinks(formatLink: (link: Link) => string, text: string, links: readonly Link[]): string {
  let from = 0
  let result = ''
  for (const link of links) {
    result += text.slice(from, link.start) + formatLink(link)
    from = link.end
  }
  return result + text.slice(from)
}

/** Removes code between "```" lines. After splitting at "```", every second piece is such code. */
const removeFencedCode = (text: string) =>
  text
    .split('```')
    .filter((_, piece) => piece % 2 === 0)
    .join('')

const MAX_CACHED_TEXT_CHARS = 16384
const cachedPaths = createMemo<readonly string[]>(128)

/** Returns the absolute paths that a text mentions outside of fenced code, without duplicates. */
export function extractAbsolutePathsFromText(text: string): readonly string[] {
  return cachedAbsolutePaths(removeFencedCode(text))
}

function cachedAbsolutePaths(body: string): readonly string[] {
  if (!body.includes('/') && !body.includes('\\')) return []
  return body.length > MAX_CACHED_TEXT_CHARS
    ? findAbsolutePaths(body)
    : cachedPaths(body, () => findAbsolutePaths(body))
}

function findAbsolutePaths(body: string): string[] {
  const paths = new Map<string, string>()
  const addIfAbsolute = (candidate: string | undefined) => {
    const path = parseAbsolutePath(candidate ?? '')
    if (path && !paths.has(pathComparisonKey(path))) paths.set(pathComparisonKey(path), path)
  }
  const links = findLinks(body)
  for (const { target } of links) addIfAbsolute(target)
  for (const span of body.matchAll(CODE_SPAN)) addIfAbsolute(span[1])
  // Remove the link targets, which were already read above. Here, a target would be cut off at its first space or
  // bracket.
  const prose = replaceLinks(({ label }) => `[${label}] `, body, links)
  for (const match of prose.matchAll(DRIVE_PATH)) addIfAbsolute(match[1])
  for (const match of prose.matchAll(ROOTED_PATH)) addIfAbsolute(match[1])
  return [...paths.values()]
}

function parseAbsolutePath(candidate: string): string | null {
  const text = candidate.trim().replace(TRAILING_PUNCTUATION, '')
  const filePath = pathFromFileUrl(text)
  if (!text || (filePath === null && hasExternalUriScheme(text))) return null
  let { path } = stripPathPosition(
    withoutUrlQuery(filePath === null ? text : decodeUriComponentIfValid(filePath)),
  )
  if (path.length > 3) path = path.replace(TRAILING_SEPARATORS, '')
  if (!isAbsoluteLocalPath(path)) return null
  const isPlausible =
    !path.startsWith('/') || KNOWN_ROOTS.has(path.split('/', 2)[1] ?? '') || looksLikeKnownOutputFile(path)
  return isPlausible ? path : null
}

/** Cached, because most replies of a turn have the same known paths. */
const knownPathsOf = memoizePerObject((paths: readonly string[]) => new FilePathIndex(paths))
const EMPTY_PATHS: readonly string[] = []

/** Returns the files that a reply mentions, as rows to show below the reply. */
export function referencedFiles(replyText: string, mentionScope: MentionScope): FileEntry[] {
  const body = removeFencedCode(replyText)
  const { knownAbsolutePaths: paths = EMPTY_PATHS, touched = paths } = mentionScope
  const replyPaths = cachedAbsolutePaths(body)
  const knownPaths = replyPaths.every(path => paths.includes(path))
    ? knownPathsOf(paths)
    : new FilePathIndex([...paths, ...replyPaths])
  const entries = new Map<string, FileEntry>()

  const add = (mention: string, label = '', linkThreadId?: string) => {
    const mentionedPath = stripPathPosition(mention).path
    if (!mentionedPath) return
    const file = linkThreadId
      ? { path: mentionedPath }
      : resolveFileMention(mentionedPath, knownPathsOf(touched), knownPaths)
    const { path } = file
    const { projectId, worktreePath, threadId } = threadOutputScope(
      { path, threadId: linkThreadId },
      mentionScope,
    )
    const listed = entries.get(pathComparisonKey(path))
    if (listed) {
      if (threadId && 'path' in listed.ref) listed.ref.threadId ??= threadId
      return
    }
    const ref: FilePathRef = {
      ...file,
      ...(projectId && { projectId }),
      ...(worktreePath && { worktreePath }),
      ...(threadId && { threadId }),
    }
    entries.set(pathComparisonKey(path), { id: `ref:${path}`, name: fileNameOf(path) || label || path, ref })
  }

  for (const { target, label, isPicture } of findLinks(body)) {
    const output = parseThreadOutputLink(target)
    if (output) add(output.path, label, output.threadId)
    else if (!isPicture) {
      const path = localPath(target)
      if (path && (looksLikeKnownOutputFile(path) || fileViewer(fileKind(path)) !== 'code')) add(path, label)
    }
  }

  const withoutCodeSpans = body.replace(CODE_SPAN, ' ')
  const prose = replaceLinks(() => ' ', withoutCodeSpans, findLinks(withoutCodeSpans)).replace(
    WEB_ADDRESS,
    ' ',
  )
  for (const pattern of [DRIVE_PATH, ROOTED_PATH])
    for (const [, candidate = ''] of prose.matchAll(pattern)) {
      const path = localPath(candidate.replace(TRAILING_PUNCTUATION, ''))
      if (path && looksLikeKnownOutputFile(path)) add(path)
    }
  if (!knownPaths.isEmpty)
    for (const [, candidate = ''] of [...findPathsWithSpaces(prose), ...prose.matchAll(RELATIVE_FILE)]) {
      const path = localPath(candidate)
      if (path && hasOutputExtension(path)) add(path)
    }
  return [...entries.values()]
}

const hasOutputExtension = (path: string) => AGENT_OUTPUT_EXTENSIONS.has(extensionOf(path))

const SEPARATOR = /[\\/]/
const BEFORE_PATH = /[\s(："'[（【「《、，。；]/
const AFTER_PATH = /[\s`'"<>()[\]，。；！？、：）】」》]/
const MAX_WORDS_IN_PATH = 5

/**
 * Finds possible paths with spaces, such as "/home/me/My Shop/plan.pdf". Only the computer knows whether the words
 * belong to one path. As in the matches of a regular expression, the path is the second element.
 */
function findPathsWithSpaces(prose: string): [prose: string, path: string][] {
  const candidates: [string, string][] = []
  const words = prose.split(' ')
  for (const [first, word] of words.entries()) {
    if (!SEPARATOR.test(word)) continue
    // The text was split only at spaces, so a line break or a bracket may precede the path. Remove everything up to it.
    let path = word.split(BEFORE_PATH).at(-1) ?? ''
    if (
      !SEPARATOR.test(path) ||
      hasOutputExtension(stripPathPosition(path.replace(TRAILING_PUNCTUATION, '')).path)
    )
      continue
    for (let next = first + 1; next < first + MAX_WORDS_IN_PATH && !TRAILING_PUNCTUATION.test(path); next++) {
      const [end = ''] = (words[next] ?? '').split(AFTER_PATH, 1)
      path += ` ${end}`
      const trimmedPath = path.replace(TRAILING_PUNCTUATION, '')
      if (hasOutputExtension(trimmedPath)) candidates.push([word, trimmedPath])
      if (hasOutputExtension(trimmedPath) || end !== words[next]) break
    }
  }
  return candidates
}

/** Returns every path that the turns used or mentioned, including duplicates. */
export const collectTurnKnownPaths = (turns: readonly Turn[]): string[] => turns.flatMap(knownPathsOfTurn)

const knownPathsOfTurn = memoizePerObject(
  ({ knownAbsolutePaths = EMPTY_PATHS, items }: Turn): readonly string[] => [
    ...knownAbsolutePaths,
    ...items.flatMap(item =>
      item.type === 'text' || item.type === 'user' ? extractAbsolutePathsFromText(item.text) : EMPTY_PATHS,
    ),
  ],
)
