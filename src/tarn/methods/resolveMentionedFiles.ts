// Finds the files on the computer that screens and agents refer to by name.
import type { ComputerClient } from '../adapter/computerClient'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import { batchRequests } from '../batchRequests'
import type { FilePathRef, FileScope } from '../conversation/conversationTypes'
import { type FileMention, locateFile } from '../files/locateFile'
import {
  isAbsolutePath,
  isInHomeFolder,
  isNetworkPathOutsideProject,
  joinPath,
  relativeInsideDir,
} from '../files/paths'
import {
  ComputerReportedError,
  deliveryStatus,
  NOT_FOUND_CODE,
  returnFallbackIfRequestUnsupported,
  type TarnRpcError,
} from '../link/requestErrors'
import { memoizePerObject } from '../memoizePerObject'
import { isChatContainer } from '../projects/chatHomeProject'
import { list, optional, or, record, text } from '../shapes/shapes'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'

type FileLocation = Pick<FilePathRef, 'projectId' | 'worktreePath' | 'path'>

interface Folder extends Pick<FileScope, 'projectId' | 'worktreePath'> {
  cwd: string
}

/** Returns the file for each name, or null if the computer has no such file. */
export async function resolveMentionedFiles(
  computer: ComputerClient,
  scope: FileScope,
  names: readonly FileMention[],
) {
  const folders = await foldersToSearch(computer, scope)
  return Promise.all(names.map(name => locateFile(name, path => findFile(computer, folders, path))))
}

/**
 * Returns the file that a name in a reply refers to. If there is none, returns the name as written, so that reading the
 * file fails with the computer's own error.
 */
export async function resolveMentionedFile(
  computer: ComputerClient,
  mentionedRef: FilePathRef,
): Promise<FilePathRef> {
  const { named: writtenPath = mentionedRef.path, ...unnamedRef } = mentionedRef
  if (isInHomeFolder(writtenPath))
    return { ...unnamedRef, path: await expandHomeFolder(computer, writtenPath) }
  const ref = await addChatFolder(computer, mentionedRef)
  const { named = ref.path, ...guessedRef } = ref
  const asWritten = { ...guessedRef, path: named }
  // This also waits for the list of projects, which `isAgentProject` needs.
  const cwd = await findProjectFolder(computer, ref)
  const hasSeveralFolders = isAgentProject(computer, ref.projectId)
  if (hasSeveralFolders ? isAbsolutePath(named) : named === ref.path) return asWritten
  // Skip the search in the most common case: the name is the guessed path, relative to the project's folder.
  if (!hasSeveralFolders && cwd && relativeInsideDir(ref.path, cwd) === named) return asWritten
  const [location] = await resolveMentionedFiles(computer, ref, [ref]).catch(
    returnFallbackIfRequestRefused([]),
  )
  return { ...asWritten, ...location }
}

/** Replaces a leading "~/" with the user's home folder, or returns the path unchanged if that folder is unknown. */
async function expandHomeFolder(computer: ComputerClient, path: string): Promise<string> {
  const paths = await computer.workspacePaths().catch(returnFallbackIfRequestRefused(null))
  return paths?.homeDir ? joinPath(paths.homeDir, path.slice(2)) : path
}

/**
 * Adds the project of the chat if a relative path names only the chat, such as a link to another chat's output, or only
 * the hub for which the chat works. The phone doesn't know the project of an archived worker until it has loaded the
 * chat.
 */
async function addChatFolder(computer: ComputerClient, ref: FilePathRef): Promise<FilePathRef> {
  const { threadId, projectId, path, named = path } = ref
  if (!threadId || isAbsolutePath(named)) return ref
  const folder = await findChatFolder(computer, threadId)
  const isHubOfWorker = isAgentProject(computer, projectId) && !isAgentProject(computer, folder?.projectId)
  return !projectId || isHubOfWorker ? { ...ref, ...folder } : ref
}

/** Returns the project and worktree in which a chat works, or null if the computer doesn't know the chat. */
export async function findChatFolder(computer: ComputerClient, threadId: string): Promise<FileScope | null> {
  await computer.live.whenShellReady()
  const chat = computer.live.threads.get(threadId)
  if (!chat) return null
  const { projectId, worktreePath } = chat
  return { projectId, threadId, ...(worktreePath && { worktreePath }) }
}

const isAgentProject = (computer: ComputerClient, projectId = '') =>
  computer.live.projects.get(projectId)?.kind === 'group'

const MAX_FOLDERS = 6

/**
 * Returns the folders in which a mentioned file may be. Usually, this is only the project's folder. The coordinator of
 * a Tarnbot or hub also works in linked projects, so their folders are included.
 */
async function foldersToSearch(
  computer: ComputerClient,
  { projectId, worktreePath }: FileScope,
): Promise<Folder[]> {
  const cwd = await findProjectFolder(computer, { path: '', projectId, worktreePath })
  const ownFolder = cwd ? [{ projectId, worktreePath, cwd }] : []
  if (!isAgentProject(computer, projectId)) return ownFolder
  const { agents } = stateOf(computer)
  const tarnbots = await agents.getTarnbotSummaries().catch(returnFallbackIfRequestUnsupported([]))
  const agent = [...tarnbots, ...agents.cachedHubSummaries()].find(each => each.projectId === projectId)
  const linkedFolders = (agent?.linkedProjectIds ?? []).flatMap(id => {
    const cwd = computer.live.projects.get(id)?.workspaceRoot
    return cwd ? { projectId: id, worktreePath: undefined, cwd } : []
  })
  return [...ownFolder, ...linkedFolders].slice(0, MAX_FOLDERS)
}

/**
 * Returns the folder of the project or worktree, or undefined if the computer no longer has it. If `path` is absolute,
 * the folder isn't needed, so all failures are ignored.
 */
export function findProjectFolder(
  computer: ComputerClient,
  { path, projectId, worktreePath }: FilePathRef,
): Promise<string | undefined> {
  if (!projectId) return Promise.resolve(undefined)
  return computer.cwd(projectId, worktreePath).catch(failure => {
    if (isAbsolutePath(path) || (failure as TarnRpcError).code === NOT_FOUND_CODE) return undefined
    throw failure
  })
}

/**
 * Returns the absolute path of a file outside of the project, or null for a file inside it. Files of chats without a
 * project count as outside.
 */
export function pathOutsideProject(
  computer: ComputerClient,
  { path, projectId }: { path: string; projectId?: string },
  cwd: string | null | undefined,
): string | null {
  const project = projectId ? computer.live.projects.get(projectId) : undefined
  const isInProject = !project || !isChatContainer(project, computer.folders.paths)
  if (!isAbsolutePath(path)) return isInProject || !cwd ? null : joinPath(cwd, path)
  return isInProject && relativeInsideDir(path, cwd ?? '') !== null ? null : path
}

/**
 * Returns the first match in the folders. For a path outside of them, requests permission to read the file, because the
 * computer otherwise doesn't say whether it exists.
 */
async function findFile(
  computer: ComputerClient,
  folders: readonly Folder[],
  writtenPath: string,
): Promise<FileLocation | null> {
  const path = isInHomeFolder(writtenPath) ? await expandHomeFolder(computer, writtenPath) : writtenPath
  const outsidePaths = folders.map(({ projectId, cwd }) =>
    pathOutsideProject(computer, { path, projectId }, cwd),
  )
  if (outsidePaths.includes(null)) {
    const foldersWithPath = folders.filter((_, i) => outsidePaths[i] === null)
    const locations = await Promise.all(
      foldersWithPath.map(folder => findFileInFolder(computer, folder, path)),
    )
    return locations.find(file => file !== null) ?? null
  }
  const absolutePath = outsidePaths[0] ?? path
  if (!isAbsolutePath(absolutePath) || isNetworkPathOutsideProject(absolutePath)) return null
  const pending = pendingLookups(computer)
  const requestGrant = () =>
    requestFilePreviewGrant(computer, absolutePath)
      .then(() => ({ path: absolutePath }), returnFallbackIfRequestRefused(null))
      .finally(() => pending.delete(absolutePath))
  const lookup = pending.get(absolutePath) ?? requestGrant()
  pending.set(absolutePath, lookup)
  return lookup
}

/**
 * Grant requests in progress, by path. Several turns of a chat may name the same file and look it up at the same time.
 */
const pendingLookups = memoizePerObject(
  (_: ComputerClient) => new Map<string, Promise<FileLocation | null>>(),
)

async function findFileInFolder(
  computer: ComputerClient,
  { cwd, ...folder }: Folder,
  path: string,
): Promise<FileLocation | null> {
  if (isNetworkPathOutsideProject(path, cwd)) return null
  const matchingPath = await batchedLookup(computer, cwd)(relativeInsideDir(path, cwd) || path)
  return matchingPath ? { ...folder, path: matchingPath } : null
}

/** One entry for each requested path, in the same order. */
const pathList = optional(list(or<string | null>(text, null)))
const pathsResponse = record({ paths: pathList, relativePaths: pathList })

/** Resolves with null if there is no such file, and with undefined if the computer refuses the name or the folder. */
type LookUpPath = (path: string) => Promise<string | null | undefined>
const lookupsByFolder = memoizePerObject((_: ComputerClient) => new Map<string, LookUpPath>())

/** Combines the lookups of many rows of a chat into few requests. */
function batchedLookup(computer: ComputerClient, cwd: string): LookUpPath {
  const lookups = lookupsByFolder(computer)
  const lookUp = lookups.get(cwd) ?? batchRequests(paths => requestPaths(computer, cwd, paths))
  lookups.set(cwd, lookUp)
  return lookUp
}

/**
 * Looks up files in one folder. A single invalid name makes the computer refuse the whole request. In that case, the
 * list is split in halves until only the invalid name is left out.
 */
async function requestPaths(
  computer: ComputerClient,
  cwd: string,
  relativePaths: readonly string[],
  isFolderAccepted = false,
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
    // If even README.md is refused, the problem is the folder and not one of the names.
    if (!isFolderAccepted && (await requestPaths(computer, cwd, ['README.md']))[0] === undefined) return []
    const halves = [relativePaths.slice(0, half), relativePaths.slice(half)]
    return (await Promise.all(halves.map(paths => requestPaths(computer, cwd, paths, true)))).flat()
  }
}

/**
 * Returns a `catch` handler that returns `fallback` if the computer refused the request. After a lost connection, it
 * throws the failure again, because the file may exist.
 */
export const returnFallbackIfRequestRefused =
  <Fallback>(fallback: Fallback) =>
  (failure: unknown): Fallback => {
    if (deliveryStatus(failure) !== 'refused') throw failure
    return fallback
  }
