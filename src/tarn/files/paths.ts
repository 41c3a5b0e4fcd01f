// Parses and shortens file paths of the computer, which may be POSIX, drive-letter or UNC paths.

export function withoutTrailingSeparators(path: string): string {
  let end = path.length
  while (end > 0 && (path[end - 1] === '/' || path[end - 1] === '\\')) end--
  return path.slice(0, end)
}

/** Returns the last segment. A path made only of separators is returned unchanged. */
export function baseName(path: string): string {
  const trimmed = withoutTrailingSeparators(path)
  if (!trimmed) return path
  return trimmed.slice(Math.max(trimmed.lastIndexOf('/'), trimmed.lastIndexOf('\\')) + 1)
}

/** Returns the last two segments, without quotes. */
export function compactPath(pathToShorten: string): string {
  const bare = withoutTrailingSeparators(pathToShorten.replace(/["']/g, ''))
  const segments = bare.split(/[\\/]/).filter(Boolean)
  return segments.length < 2 ? bare : segments.slice(-2).join('/')
}

/** True for paths that start with a drive letter, a slash or two backslashes. */
export function isAbsolutePath(path: string): boolean {
  return /^(?:[a-z]:[\\/]|\/|\\\\)/i.test(path)
}

/** True for paths such as "~/notes.md", which are relative to the user's home folder on the computer. */
export function isInHomeFolder(path: string): boolean {
  return /^~[\\/]/.test(path)
}

/**
 * Returns the path relative to the folder, or null if the path is outside the folder. The result is empty for the
 * folder itself.
 */
export function relativeInsideDir(path: string, folder: string): string | null {
  const file = path.replace(/\\/g, '/')
  const root = withoutTrailingSeparators(folder).replace(/\\/g, '/')
  if (!root) return null
  // Paths with a drive letter are case-insensitive.
  const key = (text: string) => (/^[a-z]:/i.test(root) ? text.toLowerCase() : text)
  if (key(file) === key(root)) return ''
  return key(file).startsWith(`${key(root)}/`) ? file.slice(root.length + 1) : null
}

/**
 * Matches paths that name a network host, such as "\\host\share", "//host/share" and "file://host/share". Paths with
 * the prefix "\??\" count as well.
 */
const NETWORK_PATH = /^\s*(?:[\\/]{2}|[\\/]\?\?[\\/]|file:(?!\/\/(?:localhost)?\/[^\\/]))/i

/**
 * How many times a path is percent-decoded to find a hidden network path. Other programs may also decode a path more
 * than once.
 */
const MAX_DECODINGS = 3

/**
 * True if reading the path could make a Windows computer sign in on another host. Paths inside the project's folder are
 * allowed, even if that folder is on another host.
 */
export function isNetworkPathOutsideProject(path: string, projectFolder = ''): boolean {
  let decoded = path
  for (let remaining = MAX_DECODINGS; remaining >= 0; remaining--) {
    if (NETWORK_PATH.test(decoded) && relativeInsideDir(decoded, projectFolder) === null) return true
    // Decode the valid escapes even if others are invalid, as servers do.
    decoded = decoded.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  }
  return false
}

/** Joins a folder and a relative path with the folder's own separators. */
export function joinPath(folder: string, relative: string): string {
  const separator = folder.includes('\\') ? '\\' : '/'
  const inside = relative.replace(/^\.[\\/]/, '').replace(/[\\/]+/g, separator)
  const root = withoutTrailingSeparators(folder)
  return inside ? root + separator + inside : root
}

/**
 * Resolves a file name that appears in a document. `folder` is the folder of the document. The name may lead to a
 * parent folder, as in "../pictures/a.png".
 */
export function resolvePath(folder: string, mentionedPath: string): string {
  if (!folder || isAbsolutePath(mentionedPath) || isInHomeFolder(mentionedPath)) return mentionedPath
  const path = joinPath(folder, mentionedPath)
  const segments: string[] = []
  for (const segment of path.split(/[\\/]/)) {
    const canGoUp = segment === '..' && ![undefined, '', '..'].includes(segments.at(-1))
    if (canGoUp) segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join(path.includes('\\') ? '\\' : '/')
}

/** Removes the punctuation after a path, such as the end of a sentence or a closing bracket. */
export function cleanPathToken(pathWithTrailingPunctuation: string): string {
  let end = pathWithTrailingPunctuation.length
  while (end > 0 && TRAILING_PUNCTUATION.has(pathWithTrailingPunctuation.charAt(end - 1))) end--
  return pathWithTrailingPunctuation.slice(0, end)
}

const TRAILING_PUNCTUATION = new Set('.,:;!?\'"`)]}。，！？、')

const WEB_ADDRESS = /https?:\/\/[^\s)]*/gi
const PATH_CHARACTERS = '[^\\s`\'"<>|;*?()[\\]{}]+'
const DRIVE_PATH = new RegExp(`\\b[a-z]:[\\\\/]${PATH_CHARACTERS}`, 'gi')
const ROOT_FOLDERS =
  'Users|home|tmp|var|opt|etc|srv|mnt|Volumes|workspace|workspaces|root|app|data|private|usr|repo|work|project|projects|m|w'
const POSIX_PATH = new RegExp(
  `(?<![A-Za-z0-9_:/<])/(?:(?:${ROOT_FOLDERS})/|[A-Za-z0-9._-]+/[A-Za-z0-9._-]+/)${PATH_CHARACTERS}`,
  'g',
)

const PATH_PATTERNS = [DRIVE_PATH, POSIX_PATH]

/**
 * Returns the absolute paths in a tool's detail line or output. For replies, use the function of the same name in
 * `referencedFiles.ts`, which also reads markdown.
 */
export function extractAbsolutePathsFromText(text: string | undefined): string[] {
  if (!text?.includes('/') && !text?.includes('\\')) return []
  const plain = text.replace(WEB_ADDRESS, ' ')
  const paths = PATH_PATTERNS.flatMap(pattern => plain.match(pattern) ?? []).map(cleanPathToken)
  return [...new Set(paths)].filter(path => path.length > 3)
}
