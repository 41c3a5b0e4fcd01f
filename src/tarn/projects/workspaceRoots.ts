// Folders on the computer, compared the way that computer compares them.
interface RootOptions {
  /** "darwin", "win32" …; without it each path tells by its own form whether it is a Windows one. */
  platform?: string
}

const DRIVE_ROOT = /^[a-z]:\/+$/i
const WINDOWS_PATH = /^(?:[a-z]:(?:[/\\]|$)|\\\\|\/\/)/i

/** Empty for an empty root. */
export function normalizeWorkspaceRootForComparison(root: string, { platform }: RootOptions = {}): string {
  const trimmed = root.trim()
  if (!trimmed) return ''
  const path = normalizeSlashes(trimmed.replace(/\\/g, '/'))
  // macOS shows the same folder under both names.
  const shown = platform === 'darwin' ? path.replace(/^\/private(?=\/(?:var|tmp)\/)/, '') : path
  const foldsCase = platform ? platform === 'win32' : WINDOWS_PATH.test(trimmed)
  return foldsCase ? shown.toLowerCase() : shown
}

/** One slash between names and none at the end; roots keep theirs. */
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

export function isWorkspaceRootWithin(root: string, parentRoot: string, options?: RootOptions): boolean {
  const inner = normalizeWorkspaceRootForComparison(root, options)
  const outer = normalizeWorkspaceRootForComparison(parentRoot, options)
  if (!inner || !outer) return false
  return inner === outer || inner.startsWith(outer.endsWith('/') ? outer : `${outer}/`)
}

/** The folder that holds the desktop's scratch workspaces. */
export const SCRATCH_WORKSPACES_DIRNAME = 'tarn-codex-workspaces'

const ABSOLUTE_PATH = /^(?:\/|[a-z]:\/)/i
const INTERNAL_PATH =
  /\/(?:appdata\/local\/tarn\/cache|library\/caches\/tarn|\.cache\/tarn)(?:\/|$)|(?:^|\/)\.tarn(?:-[^/]+)?(?:\/|$)/i

/** A folder that the desktop made for a chat without a project. */
export function isScratchWorkspacePath(path: string): boolean {
  return toAbsolutePath(path).includes(`/${SCRATCH_WORKSPACES_DIRNAME}/`)
}

/** A folder that the desktop keeps for itself; people never mean it. */
export function isTarnInternalPath(path: string): boolean {
  const absolute = toAbsolutePath(path)
  return INTERNAL_PATH.test(absolute) || absolute.split('/').includes(SCRATCH_WORKSPACES_DIRNAME)
}

/** Empty for a relative one, which lies in no folder that is known. */
function toAbsolutePath(path: string): string {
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
