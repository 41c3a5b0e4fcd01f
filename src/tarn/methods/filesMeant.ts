// Where on the computer the files lie that screens and agents name.
import type { Computer } from '../adapter/computer'
import { grantFor } from '../adapter/grantFor'
import type { FileScope, PathRef } from '../conversation/types'
import { callsAnotherHost, isAbsolutePath, joinPath, relativeInsideDir } from '../files/paths'
import { type FileName, whichFiles } from '../files/whichFile'
import { inBatches } from '../inBatches'
import { deliveryAfter, ifUnsupported, MISSING, type TarnRpcError } from '../link/failures'
import { oncePer } from '../once'
import { isChatContainer } from '../projects/chatHome'
import { list, optional, or, record, text } from '../shapes/shapes'
import { stateOf } from '../tarnbots/moduleState'

type FilePlace = Pick<PathRef, 'projectId' | 'worktreePath' | 'path'>

type Ask = (cwd: string, paths: readonly string[]) => Promise<readonly (string | null | undefined)[]>

/** One for each that was asked, at its place. */
const found = optional(list(or<string | null>(text, null)))
const references = record({ paths: found, relativePaths: found })

/** One for each name: where it lies, or null where the computer has no such file. */
export async function filesMeant(computer: Computer, scope: FileScope, names: readonly FileName[]) {
  return lookIn(computer, await foldersOf(computer, scope), names, (cwd, paths) =>
    Promise.all(paths.map(askerIn(computer, cwd))),
  )
}

function lookIn(
  computer: Computer,
  folders: readonly Folder[],
  names: readonly FileName[],
  ask: Ask = (cwd, paths) => resolved(computer, cwd, paths),
) {
  return whichFiles(names, async paths => {
    const found = await Promise.all(
      folders.map((folder, i) => {
        const files = filesIn(computer, folder, paths, ask)
        // Another project of a Tarnbot's may be gone.
        return i > 0 ? files.catch(ifRefused([])) : files
      }),
    )
    return Promise.all(
      paths.map((path, i) => {
        const outside = outsideAll(computer, folders, path)
        return outside === null
          ? (found.find(files => files[i])?.[i] ?? null)
          : fileOutside(computer, outside)
      }),
    )
  })
}

function outsideAll(computer: Computer, folders: readonly Folder[], path: string): string | null {
  const outside = folders.map(({ projectId, cwd }) => pathOutside(computer, { path, projectId }, cwd))
  if (outside.length === 0) return isAbsolutePath(path) ? path : null
  return outside.includes(null) ? null : outside[0]!
}

/** The file that a name in a reply leads to. Where there is none, the computer says so when it is read. */
export async function fileMeant(computer: Computer, ref: PathRef): Promise<PathRef> {
  const { named = ref.path, ...guess } = ref
  const written = { ...guess, path: named }
  if (named === ref.path && (isAbsolutePath(named) || !isAgents(computer, ref.projectId))) return written
  const folders = await foldersOf(computer, ref)
  const isSame = folders.length === 1 && relativeInsideDir(ref.path, folders[0]!.cwd) === named
  const [place] = isSame ? [] : await lookIn(computer, folders, [ref]).catch(ifRefused([]))
  return { ...written, ...place }
}

const isAgents = (computer: Computer, projectId = '') =>
  computer.live.projects.get(projectId)?.kind === 'group'

interface Folder extends Pick<FileScope, 'projectId' | 'worktreePath'> {
  cwd: string
}

const MOST_FOLDERS = 6

/** A Tarnbot or coordinator works in a folder of its own, for projects with theirs: what it names may lie in any. */
async function foldersOf(computer: Computer, { projectId, worktreePath }: FileScope): Promise<Folder[]> {
  if (!projectId) return []
  const cwd = await projectFolderOf(computer, { path: '', projectId, worktreePath })
  const own = cwd ? [{ projectId, worktreePath, cwd }] : []
  if (!isAgents(computer, projectId)) return own
  const { agents } = stateOf(computer)
  const tarnbots = await agents.summaries().catch(ifUnsupported([]))
  const agent = [...tarnbots, ...agents.knownHubs()].find(each => each.projectId === projectId)
  const linked = agent?.linkedProjectIds ?? []
  const others = linked.flatMap(id => {
    const cwd = computer.live.projects.get(id)?.workspaceRoot
    return cwd ? { projectId: id, worktreePath: undefined, cwd } : []
  })
  return [...own, ...others].slice(0, MOST_FOLDERS)
}

/** Undefined where the computer has none. Only what is named within a project needs it. */
export function projectFolderOf(
  computer: Computer,
  { path, projectId, worktreePath }: PathRef,
): Promise<string | undefined> {
  if (!projectId) return Promise.resolve(undefined)
  return computer.cwd(projectId, worktreePath).catch(failure => {
    if (isAbsolutePath(path) || (failure as TarnRpcError).code === MISSING) return undefined
    throw failure
  })
}

/**
 * The whole path of a file that lies in no project; null for one that does. The folder in which chats without a
 * project work is none, though the computer lists it as one.
 */
export function pathOutside(
  computer: Computer,
  { path, projectId }: { path: string; projectId?: string },
  cwd: string | null | undefined,
): string | null {
  const project = projectId ? computer.live.projects.get(projectId) : undefined
  const isInProject = !project || !isChatContainer(project, computer.places.paths)
  if (!isAbsolutePath(path)) return isInProject || !cwd ? null : joinPath(cwd, path)
  return isInProject && relativeInsideDir(path, cwd ?? '') !== null ? null : path
}

async function filesIn(
  computer: Computer,
  { cwd, ...folder }: Folder,
  paths: readonly string[],
  ask: Ask,
): Promise<(FilePlace | null)[]> {
  const inside = new Map<string, string>()
  for (const path of paths) {
    const isInside = pathOutside(computer, { path, projectId: folder.projectId }, cwd) === null
    if (isInside && !callsAnotherHost(path, cwd)) inside.set(path, relativeInsideDir(path, cwd) || path)
  }
  if (inside.size === 0) return []
  const found = await ask(cwd, [...inside.values()])
  const places = new Map([...inside.keys()].map((path, i) => [path, found[i]]))
  return paths.map(path => {
    const place = places.get(path)
    return place ? { ...folder, path: place } : null
  })
}

async function resolved(computer: Computer, cwd: string, relativePaths: readonly string[]) {
  const question = { cwd, relativePaths }
  const reply = await computer.ask('projects.resolveWorkspaceFileReferences', question, references)
  return reply.paths ?? reply.relativePaths ?? []
}

type Asker = (path: string) => Promise<string | null | undefined>
const askers = oncePer((_: Computer) => new Map<string, Asker>())

/** What many rows of a chat ask for goes together. What the user has opened doesn't wait for that. */
function askerIn(computer: Computer, cwd: string): Asker {
  const known = askers(computer)
  const asker = known.get(cwd) ?? inBatches(paths => resolved(computer, cwd, paths))
  known.set(cwd, asker)
  return asker
}

/** Outside of its projects the computer only tells of what it would hand out. */
async function fileOutside(computer: Computer, path: string): Promise<FilePlace | null> {
  if (callsAnotherHost(path)) return null
  return grantFor(computer, path).then(() => ({ path }), ifRefused(null))
}

/** The computer's own no. Without its answer nobody knows. */
const ifRefused =
  <Instead>(instead: Instead) =>
  (failure: unknown): Instead => {
    if (deliveryAfter(failure) !== 'refused') throw failure
    return instead
  }
