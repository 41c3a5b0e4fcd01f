// Compares folders on the computer by the rules of its operating system, and recognizes the desktop's own folders.
interface RootOptions {
  /** "darwin", "win32" and so on. If absent, Windows paths are recognized by their form. */
  platform?: string
}

const DRIVE_ROOT = /^[a-z]:\/+$/i
const WINDOWS_PATH = /^(?:[a-z]:(?:[/\\]|$)|\\\\|\/\/)/i

/** Normalizes a path, so that different spellings of the same folder can be compared: "C:/Work//" becomes "c:/work". */
export function normalizeWorkspaceRootForComparison(root: string, { platform }: RootOptions = {}): string {
  const trimmed = root.trim()
  if (!trimmed) return ''
  const path = normalizeSlashes(trimmed.replace(/\\/g, '/'))
  // On macOS, /private/var and /var are the same folder, and so are /private/tmp and /tmp.
  const canonicalPath = platform === 'darwin' ? path.replace(/^\/private(?=\/(?:var|tmp)\/)/, '') : path
  const foldsCase = platform ? platform === 'win32' : WINDOWS_PATH.test(trimmed)
  return foldsCase ? canonicalPath.toLowerCase() : canonicalPath
}

/** Removes duplicate and trailing slashes, except those that a root needs: "/", "C:/", or "//" for a network folder. */
function normalizeSlashes(path: string): string {
  if (DRIVE_ROOT.test(path)) return `${path.slice(0, 2)}/`
  const prefix = path.startsWith('//') ? '//' : path.startsWith('/') ? '/' : ''
  return prefix + path.split('/').filter(Boolean).join('/')
}

export function workspaceRootsEqual(firstRoot: string, secondRoot: string, options?: RootOptions): boolean {
  return (
    normalizeWorkspaceRootForComparison(firstRoot, options) ===
    normalizeWorkspaceRootForComparison(secondRoot, options)
  )
}

/** Whether a folder is inside `parentRoot`, or is the same folder. */
export function isWorkspaceRootWithin(root: string, parentRoot: string, options?: RootOptions): boolean {
  const inner = normalizeWorkspaceRootForComparison(root, options)
  const outer = normalizeWorkspaceRootForComparison(parentRoot, options)
  if (!inner || !outer) return false
  return inner === outer || inner.startsWith(outer.endsWith('/') ? outer : `${outer}/`)
}

/**
 * Name of the folder in which the desktop creates scratch workspaces. These are folders for chats outside of any
 * project.
 */
export const SCRATCH_WORKSPACES_DIRNAME = 'tarn-codex-workspaces'

const ABSOLUTE_PATH = /^(?:\/|[a-z]:\/)/i
const INTERNAL_PATH =
  /\/(?:appdata\/local\/tarn\/cache|library\/caches\/tarn|\.cache\/tarn)(?:\/|$)|(?:^|\/)\.tarn(?:-[^/]+)?(?:\/|$)/i

/** True for a folder that the desktop created for a chat outside of any project. */
export function isScratchWorkspacePath(path: string): boolean {
  return absolutePathOrEmpty(path).includes(`/${SCRATCH_WORKSPACES_DIRNAME}/`)
}

/** True for a folder that only the desktop itself uses. Users never refer to such folders. */
export function isTarnInternalPath(path: string): boolean {
  const absolute = absolutePathOrEmpty(path)
  return INTERNAL_PATH.test(absolute) || absolute.split('/').includes(SCRATCH_WORKSPACES_DIRNAME)
}

/** Returns an absolute path with forward slashes, or an empty text if the path is relative. */
function absolutePathOrEmpty(path: string): string {
  const slashed = path.replace(/\\/g, '/').trim()
  return ABSOLUTE_PATH.test(slashed) ? slashed : ''
}

export const THREAD_OUTPUT_ROUTE = '/api/thread-output'

/** A link to a file that a thread produced, relative to the desktop's address. */
export function threadOutputHref(threadId: string, file: string, sha256?: string): string {
  const query = new URLSearchParams({ threadId, file })
  if (sha256) query.set('sha256', sha256)
  return `${THREAD_OUTPUT_ROUTE}?${query}`
}
