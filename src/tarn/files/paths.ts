// Reads and shortens file paths of the computer, which may be POSIX, drive-letter or UNC paths.

export function withoutTrailingSeparators(path: string): string {
  let end = path.length
  while (end > 0 && (path[end - 1] === '/' || path[end - 1] === '\\')) end--
  return path.slice(0, end)
}

/** The last segment. A path made only of separators stays as it is. */
export function baseName(path: string): string {
  const trimmed = withoutTrailingSeparators(path)
  if (!trimmed) return path
  return trimmed.slice(Math.max(trimmed.lastIndexOf('/'), trimmed.lastIndexOf('\\')) + 1)
}

/** The last two segments, without quotes. */
export function compactPath(path: string): string {
  const bare = withoutTrailingSeparators(path.replace(/["']/g, ''))
  const segments = bare.split(/[\\/]/).filter(Boolean)
  return segments.length < 2 ? bare : segments.slice(-2).join('/')
}

/** Begins with a drive letter, a slash or two backslashes. */
export function isAbsolutePath(path: string): boolean {
  return /^(?:[a-z]:[\\/]|\/|\\\\)/i.test(path)
}

/** Where an absolute path lies below a folder, empty for the folder itself; null when it lies elsewhere. */
export function relativeInsideDir(path: string, folder: string): string | null {
  const file = path.replace(/\\/g, '/')
  const root = withoutTrailingSeparators(folder).replace(/\\/g, '/')
  if (!root) return null
  // Drives know no capitals.
  const key = (text: string) => (/^[a-z]:/i.test(root) ? text.toLowerCase() : text)
  if (key(file) === key(root)) return ''
  return key(file).startsWith(`${key(root)}/`) ? file.slice(root.length + 1) : null
}

/** Two slashes of either kind, as a file's address has them too, and the long forms of the same. */
const NETWORK_PATH = /^\s*(?:[\\/]{2}|[\\/]\?\?[\\/]|file:(?!\/\/(?:localhost)?\/[^\\/]))/i

/** Whoever decodes what was decoded before reads another path. */
const MAX_DECODINGS = 3

/**
 * To read such a path, a Windows computer calls the host that it names and signs in there. It is only asked for in a
 * project that lies on that host itself.
 */
export function isPathOnOtherHost(path: string, projectFolder = ''): boolean {
  let decoded = path
  for (let remaining = MAX_DECODINGS; remaining >= 0; remaining--) {
    if (NETWORK_PATH.test(decoded) && relativeInsideDir(decoded, projectFolder) === null) return true
    // Even where the rest can't be decoded, as servers do.
    decoded = decoded.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  }
  return false
}

/** A path below a folder, written with the folder's own separators. */
export function joinPath(folder: string, relative: string): string {
  const separator = folder.includes('\\') ? '\\' : '/'
  const inside = relative.replace(/^\.[\\/]/, '').replace(/[\\/]+/g, separator)
  const root = withoutTrailingSeparators(folder)
  return inside ? root + separator + inside : root
}

/** The file that a text in this folder means by a name, which may lead up: "../pictures/a.png". */
export function resolvePath(folder: string, mentionedPath: string): string {
  if (!folder || isAbsolutePath(mentionedPath)) return mentionedPath
  const path = joinPath(folder, mentionedPath)
  const segments: string[] = []
  for (const segment of path.split(/[\\/]/)) {
    const canGoUp = segment === '..' && ![undefined, '', '..'].includes(segments.at(-1))
    if (canGoUp) segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join(path.includes('\\') ? '\\' : '/')
}

/** Without the punctuation that ends the sentence or bracket around a path. */
export function cleanPathToken(pathWithPunctuation: string): string {
  let end = pathWithPunctuation.length
  while (end > 0 && TRAILING_PUNCTUATION.has(pathWithPunctuation.charAt(end - 1))) end--
  return pathWithPunctuation.slice(0, end)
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
 * The absolute paths in a tool's detail line or output, each once, drive paths first. Replies of an agent
 * have their own finder, which also reads markdown links and code spans.
 */
export function extractAbsolutePathsFromText(text: string | undefined): string[] {
  if (!text?.includes('/') && !text?.includes('\\')) return []
  const plain = text.replace(WEB_ADDRESS, ' ')
  const paths = PATH_PATTERNS.flatMap(pattern => plain.match(pattern) ?? []).map(cleanPathToken)
  return [...new Set(paths)].filter(path => path.length > 3)
}
