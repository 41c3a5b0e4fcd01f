// Finds the files that an agent mentions in its replies: links, code spans, bare paths and relative names.
import type { FileEntry, FileScope, PathRef, Turn } from '@/tarn/conversation/types'
import { memoOf } from '@/tarn/memo'
import { oncePer } from '@/tarn/once'
import { type Bracketed, BracketReader } from './bracketed'
import { extensionOf, fileKind, fileNameOf, fileViewer } from './kinds'
import {
  decodePercents,
  END_SEPARATORS,
  hasExternalUriScheme,
  isAbsoluteLocalPath,
  KNOWN_OUTPUT_EXTENSIONS,
  localPath,
  looksLikeKnownOutputFile,
  pathKey,
  pathOfFileUrl,
  stripPathPosition,
  withoutQuery,
} from './localPaths'
import { fileNamed, KnownPaths, parseThreadOutputLink } from './openTarget'

/** Where the reply stands, and what its turn is known to have touched. */
interface MentionScope extends FileScope {
  knownAbsolutePaths?: readonly string[]
  /** Those of them that were not only spoken of. Default all. */
  touched?: readonly string[]
}

const KNOWN_ROOTS: ReadonlySet<string> = new Set(
  'Users home tmp var etc opt mnt Volumes private root'.split(' '),
)

const CODE_SPAN = /`([^`\n]+)`/g
const WEB_ADDRESS = /https?:\/\/\S*/gi

// A path starts after one of the openings and reaches as far as the second class goes.
const DRIVE_PATH = /(?:^|[\s(:：'"[（【「《])([A-Za-z]:[\\/][^\s`'"<>()[\]，。；！？、：）】」》]+)/g
const ROOTED_PATH =
  /(?:^|[\s(:：'"[（【「《])(\/(?:Users|home|tmp|var|etc|opt|mnt|Volumes|private|root)\/[^\s`'"<>()[\]，。；！？、：）】」》]+)/g
const RELATIVE_FILE =
  /(?:^|[\s(:：'"[（【「《、，。；])((?:\.{1,2}[\\/])?(?:[\p{L}\p{N}_-]+[\\/])*[\p{L}\p{N}_-]+(?:\.[\p{L}\p{N}_+-]+)+(?::\d+(?::\d+)?)?)/gu

/** What ends a sentence, not the path in it. Looked for once in each run, as long as it may be. */
const CLOSING = /(?<![,.;:!?])[,.;:!?]+$/

interface Link extends Bracketed {
  start: number
  isPicture: boolean
}

/** A pattern would search the rest of the text anew for each bracket that nothing closes. */
function linksIn(text: string): Link[] {
  const links: Link[] = []
  const brackets = new BracketReader(text)
  let open = text.indexOf('[')
  while (open >= 0) {
    const link = brackets.link(open)
    const isPicture = text[open - 1] === '!'
    if (link) links.push({ ...link, start: isPicture ? open - 1 : open, isPicture })
    open = text.indexOf('[', link ? link.end : open + 1)
  }
  return links
}

function withLinksAs(written: (link: Link) => string, text: string, links: readonly Link[]): string {
  let from = 0
  let result = ''
  for (const link of links) {
    result += text.slice(from, link.start) + written(link)
    from = link.end
  }
  return result + text.slice(from)
}

/** Every second piece between the marks stands inside a fence. */
const withoutFences = (text: string) =>
  text
    .split('```')
    .filter((_, piece) => piece % 2 === 0)
    .join('')

const LONGEST_REMEMBERED = 16384
const remembered = memoOf<readonly string[]>(128)

/** Absolute paths that a text names outside of fenced code, in order and without repeats. */
export function extractAbsolutePathsFromText(text: string): readonly string[] {
  return absolutePathsIn(withoutFences(text))
}

function absolutePathsIn(body: string): readonly string[] {
  if (!body.includes('/') && !body.includes('\\')) return []
  return body.length > LONGEST_REMEMBERED
    ? findAbsolutePaths(body)
    : remembered(body, () => findAbsolutePaths(body))
}

function findAbsolutePaths(body: string): string[] {
  const paths = new Map<string, string>()
  const consider = (candidate: string | undefined) => {
    const path = absolutePathOf(candidate ?? '')
    if (path && !paths.has(pathKey(path))) paths.set(pathKey(path), path)
  }
  const links = linksIn(body)
  for (const { target } of links) consider(target)
  for (const span of body.matchAll(CODE_SPAN)) consider(span[1])
  // Read again as bare text, a target would end at its first space or bracket.
  const prose = withLinksAs(({ label }) => `[${label}] `, body, links)
  for (const found of prose.matchAll(DRIVE_PATH)) consider(found[1])
  for (const found of prose.matchAll(ROOTED_PATH)) consider(found[1])
  return [...paths.values()]
}

function absolutePathOf(candidate: string): string | null {
  const text = candidate.trim().replace(CLOSING, '')
  const filePath = pathOfFileUrl(text)
  if (!text || (filePath === null && hasExternalUriScheme(text))) return null
  let { path } = stripPathPosition(withoutQuery(filePath === null ? text : decodePercents(filePath)))
  if (path.length > 3) path = path.replace(END_SEPARATORS, '')
  if (!isAbsoluteLocalPath(path)) return null
  const isPlausible =
    !path.startsWith('/') || KNOWN_ROOTS.has(path.split('/', 2)[1] ?? '') || looksLikeKnownOutputFile(path)
  return isPlausible ? path : null
}

/** All replies of a turn are read with the same paths, which mostly hold their own. */
const knownAmong = oncePer((paths: readonly string[]) => new KnownPaths(paths))
const NO_PATHS: readonly string[] = []

/** The files that a reply refers to, as rows to show under it. */
export function referencedFiles(reply: string, scope: MentionScope): FileEntry[] {
  const body = withoutFences(reply)
  const { knownAbsolutePaths: paths = NO_PATHS, touched = paths } = scope
  const own = absolutePathsIn(body)
  const known = own.every(path => paths.includes(path))
    ? knownAmong(paths)
    : new KnownPaths([...paths, ...own])
  const entries = new Map<string, FileEntry>()

  const add = (mention: string, label = '', linkThreadId?: string) => {
    const written = stripPathPosition(mention).path
    if (!written) return
    const file = linkThreadId ? { path: written } : fileNamed(written, knownAmong(touched), known)
    const { path } = file
    const threadId = linkThreadId ?? scope.threadId
    const listed = entries.get(pathKey(path))
    if (listed) {
      if (threadId && 'path' in listed.ref) listed.ref.threadId ??= threadId
      return
    }
    const ref: PathRef = {
      ...file,
      ...(scope.projectId && { projectId: scope.projectId }),
      ...(scope.worktreePath && { worktreePath: scope.worktreePath }),
      ...(threadId && { threadId }),
    }
    entries.set(pathKey(path), { id: `ref:${path}`, name: fileNameOf(path) || label || path, ref })
  }

  for (const { target, label, isPicture } of linksIn(body)) {
    const output = parseThreadOutputLink(target)
    if (output) add(output.path, label, output.threadId)
    else if (!isPicture) {
      const path = localPath(target)
      if (path && (looksLikeKnownOutputFile(path) || fileViewer(fileKind(path)) !== 'code')) add(path, label)
    }
  }

  const uncoded = body.replace(CODE_SPAN, ' ')
  const prose = withLinksAs(() => ' ', uncoded, linksIn(uncoded)).replace(WEB_ADDRESS, ' ')
  for (const pattern of [DRIVE_PATH, ROOTED_PATH])
    for (const [, found = ''] of prose.matchAll(pattern)) {
      const path = localPath(found.replace(CLOSING, ''))
      if (path && looksLikeKnownOutputFile(path)) add(path)
    }
  if (!known.isEmpty)
    for (const [, found = ''] of [...pathsOfWords(prose), ...prose.matchAll(RELATIVE_FILE)]) {
      const path = localPath(found)
      if (path && isOutput(path)) add(path)
    }
  return [...entries.values()]
}

const isOutput = (path: string) => KNOWN_OUTPUT_EXTENSIONS.has(extensionOf(path))

const SEPARATOR = /[\\/]/
const BEFORE_PATH = /[\s(："'[（【「《、，。；]/
const AFTER_PATH = /[\s`'"<>()[\]，。；！？、：）】」》]/
const MOST_WORDS = 5

/** "/home/me/My Shop/plan.pdf": whether all of it is one name, only the computer knows. */
function pathsOfWords(prose: string): [prose: string, path: string][] {
  const found: [string, string][] = []
  const words = prose.split(' ')
  for (const [first, word] of words.entries()) {
    if (!SEPARATOR.test(word)) continue
    // "a.ts\n-" ends one line of a list and begins the next.
    let path = word.split(BEFORE_PATH).at(-1) ?? ''
    if (!SEPARATOR.test(path) || isOutput(stripPathPosition(path.replace(CLOSING, '')).path)) continue
    for (let next = first + 1; next < first + MOST_WORDS && !CLOSING.test(path); next++) {
      const [end = ''] = (words[next] ?? '').split(AFTER_PATH, 1)
      path += ` ${end}`
      const whole = path.replace(CLOSING, '')
      if (isOutput(whole)) found.push([word, whole])
      if (isOutput(whole) || end !== words[next]) break
    }
  }
  return found
}

/** Every path that the turns touched or named, repeats included. */
export const collectTurnKnownPaths = (turns: readonly Turn[]): string[] => turns.flatMap(pathsOf)

const pathsOf = oncePer(({ knownAbsolutePaths = NO_PATHS, items }: Turn): readonly string[] => [
  ...knownAbsolutePaths,
  ...items.flatMap(item =>
    item.type === 'text' || item.type === 'user' ? extractAbsolutePathsFromText(item.text) : NO_PATHS,
  ),
])
