// Where on the computer the files lie that screens and agents name.
import type { Computer } from '../adapter/computer'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import { batchRequests } from '../batchRequests'
import type { FilePathRef, FileScope } from '../conversation/types'
import { type FileMention, locateFile } from '../files/locateFile'
import { isAbsolutePath, isPathOnOtherHost, joinPath, relativeInsideDir } from '../files/paths'
import {
  ComputerReportedError,
  deliveryStatus,
  fallbackIfUnsupported,
  NOT_FOUND_CODE,
  type TarnRpcError,
} from '../link/failures'
import { memoizePerObject } from '../memoizePerObject'
import { isChatContainer } from '../projects/chatHome'
import { list, optional, or, record, text } from '../shapes/shapes'
import { stateOf } from '../tarnbots/tarnbotModuleState'

type FileLocation = Pick<FilePathRef, 'projectId' | 'worktreePath' | 'path'>

interface Folder extends Pick<FileScope, 'projectId' | 'worktreePath'> {
  cwd: string
}

/** One for each name: where it lies, or null where the computer has no such file. */
export async function resolveMentionedFiles(
  computer: Computer,
  scope: FileScope,
  names: readonly FileMention[],
) {
  const folders = await foldersToSearch(computer, scope)
  return Promise.all(names.map(name => locateFile(name, path => findFile(computer, folders, path))))
}

/** The file that a name in a reply leads to. Where there is none, the computer says so when it is read. */
export async function resolveMentionedFile(computer: Computer, ref: FilePathRef): Promise<FilePathRef> {
  const { named = ref.path, ...guess } = ref
  const asWritten = { ...guess, path: named }
  // Before the projects are known, nobody's folder is an agent's: this waits for them.
  const cwd = await findProjectFolder(computer, ref)
  const hasSeveralFolders = isAgentProject(computer, ref.projectId)
  if (hasSeveralFolders ? isAbsolutePath(named) : named === ref.path) return asWritten
  // Most guesses say the same as the name.
  if (!hasSeveralFolders && cwd && relativeInsideDir(ref.path, cwd) === named) return asWritten
  const [location] = await resolveMentionedFiles(computer, ref, [ref]).catch(fallbackIfRefused([]))
  return { ...asWritten, ...location }
}

const isAgentProject = (computer: Computer, projectId = '') =>
  computer.live.projects.get(projectId)?.kind === 'group'

const MAX_FOLDERS = 6

/** A Tarnbot or coordinator works in a folder of its own, for projects with theirs: what it names may lie in any. */
async function foldersToSearch(
  computer: Computer,
  { projectId, worktreePath }: FileScope,
): Promise<Folder[]> {
  const cwd = await findProjectFolder(computer, { path: '', projectId, worktreePath })
  const ownFolder = cwd ? [{ projectId, worktreePath, cwd }] : []
  if (!isAgentProject(computer, projectId)) return ownFolder
  const { agents } = stateOf(computer)
  const tarnbots = await agents.getTarnbotSummaries().catch(fallbackIfUnsupported([]))
  const agent = [...tarnbots, ...agents.cachedHubs()].find(each => each.projectId === projectId)
  const linkedFolders = (agent?.linkedProjectIds ?? []).flatMap(id => {
    const cwd = computer.live.projects.get(id)?.workspaceRoot
    return cwd ? { projectId: id, worktreePath: undefined, cwd } : []
  })
  return [...ownFolder, ...linkedFolders].slice(0, MAX_FOLDERS)
}

/** Undefined where the computer has none. Only what is named within a project needs it. */
export function findProjectFolder(
  computer: Computer,
  { path, projectId, worktreePath }: FilePathRef,
): Promise<string | undefined> {
  if (!projectId) return Promise.resolve(undefined)
  return computer.cwd(projectId, worktreePath).catch(failure => {
    if (isAbsolutePath(path) || (failure as TarnRpcError).code === NOT_FOUND_CODE) return undefined
    throw failure
  })
}

/**
 * The whole path of a file that lies in no project; null for one that does. The folder in which chats without a
 * project work is none, though the computer lists it as one.
 */
export function pathOutsideProject(
  computer: Computer,
  { path, projectId }: { path: string; projectId?: string },
  cwd: string | null | undefined,
): string | null {
  const project = projectId ? computer.live.projects.get(projectId) : undefined
  const isInProject = !project || !isChatContainer(project, computer.folders.paths)
  if (!isAbsolutePath(path)) return isInProject || !cwd ? null : joinPath(cwd, path)
  return isInProject && relativeInsideDir(path, cwd ?? '') !== null ? null : path
}

/** Outside of its projects the computer only tells of what it would hand out. */
async function findFile(
  computer: Computer,
  folders: readonly Folder[],
  path: string,
): Promise<FileLocation | null> {
  const outsidePaths = folders.map(({ projectId, cwd }) =>
    pathOutsideProject(computer, { path, projectId }, cwd),
  )
  if (outsidePaths.includes(null)) {
    const foldersWithPath = folders.filter((_, i) => outsidePaths[i] === null)
    const found = await Promise.all(foldersWithPath.map(folder => findFileInFolder(computer, folder, path)))
    return found.find(file => file !== null) ?? null
  }
  const absolutePath = outsidePaths[0] ?? path
  if (!isAbsolutePath(absolutePath) || isPathOnOtherHost(absolutePath)) return null
  const pending = pendingLookups(computer)
  const requestGrant = () =>
    requestFilePreviewGrant(computer, absolutePath)
      .then(() => ({ path: absolutePath }), fallbackIfRefused(null))
      .finally(() => pending.delete(absolutePath))
  const lookup = pending.get(absolutePath) ?? requestGrant()
  pending.set(absolutePath, lookup)
  return lookup
}

/** The turns of a chat name the same files, and ask at the same time. */
const pendingLookups = memoizePerObject((_: Computer) => new Map<string, Promise<FileLocation | null>>())

async function findFileInFolder(
  computer: Computer,
  { cwd, ...folder }: Folder,
  path: string,
): Promise<FileLocation | null> {
  if (isPathOnOtherHost(path, cwd)) return null
  const found = await batchedLookup(computer, cwd)(relativeInsideDir(path, cwd) || path)
  return found ? { ...folder, path: found } : null
}

/** One for each that was asked, at its place. */
const pathList = optional(list(or<string | null>(text, null)))
const pathsResponse = record({ paths: pathList, relativePaths: pathList })

type LookUpPath = (path: string) => Promise<string | null | undefined>
const lookupsByFolder = memoizePerObject((_: Computer) => new Map<string, LookUpPath>())

/** What many rows of a chat ask for goes together. */
function batchedLookup(computer: Computer, cwd: string): LookUpPath {
  const lookups = lookupsByFolder(computer)
  const lookUp = lookups.get(cwd) ?? batchRequests(paths => requestPaths(computer, cwd, paths))
  lookups.set(cwd, lookUp)
  return lookUp
}

/** For one name that no file can have the computer refuses the whole question: the others are asked for without it. */
async function requestPaths(
  computer: Computer,
  cwd: string,
  relativePaths: readonly string[],
  isFolderAllowed = false,
): Promise<readonly (string | null | undefined)[]> {
  const payload = { cwd, relativePaths }
  try {
    const response = await computer.query('projects.resolveWorkspaceFileReferences', payload, pathsResponse)
    const paths = response.paths ?? response.relativePaths ?? []
    return relativePaths.map((_, i) => paths[i] ?? null)
  } catch (failure) {
    if (!(failure instanceof ComputerReportedError && failure.delivery === 'refused')) throw failure
    const half = relativePaths.length >> 1
    if (half === 0) return [undefined]
    // Or for its folder, and then any name is refused.
    if (!isFolderAllowed && (await requestPaths(computer, cwd, ['README.md']))[0] === undefined) return []
    const halves = [relativePaths.slice(0, half), relativePaths.slice(half)]
    return (await Promise.all(halves.map(paths => requestPaths(computer, cwd, paths, true)))).flat()
  }
}

/** The computer's own no. Without its answer nobody knows. */
export const fallbackIfRefused =
  <Fallback>(fallback: Fallback) =>
  (failure: unknown): Fallback => {
    if (deliveryStatus(failure) !== 'refused') throw failure
    return fallback
  }
