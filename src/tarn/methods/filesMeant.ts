// Where on the computer the files lie that screens and agents name.
import type { Computer } from '../adapter/computer'
import { grantFor } from '../adapter/grantFor'
import type { FileScope, PathRef } from '../conversation/types'
import { callsAnotherHost, isAbsolutePath, joinPath, relativeInsideDir } from '../files/paths'
import { type FileName, whichFile } from '../files/whichFile'
import { inBatches } from '../inBatches'
import { ComputerRefused, deliveryAfter, ifUnsupported, MISSING, type TarnRpcError } from '../link/failures'
import { oncePer } from '../once'
import { isChatContainer } from '../projects/chatHome'
import { list, optional, or, record, text } from '../shapes/shapes'
import { stateOf } from '../tarnbots/moduleState'

type FilePlace = Pick<PathRef, 'projectId' | 'worktreePath' | 'path'>

interface Folder extends Pick<FileScope, 'projectId' | 'worktreePath'> {
  cwd: string
}

/** One for each name: where it lies, or null where the computer has no such file. */
export async function filesMeant(computer: Computer, scope: FileScope, names: readonly FileName[]) {
  const folders = await foldersOf(computer, scope)
  return Promise.all(names.map(name => whichFile(name, path => fileBy(computer, folders, path))))
}

/** The file that a name in a reply leads to. Where there is none, the computer says so when it is read. */
export async function fileMeant(computer: Computer, ref: PathRef): Promise<PathRef> {
  const { named = ref.path, ...guess } = ref
  const written = { ...guess, path: named }
  // Before the projects are known, nobody's folder is an agent's: this waits for them.
  const cwd = await projectFolderOf(computer, ref)
  const mayBeInSeveral = isAgents(computer, ref.projectId)
  if (mayBeInSeveral ? isAbsolutePath(named) : named === ref.path) return written
  // Most guesses say the same as the name.
  if (!mayBeInSeveral && cwd && relativeInsideDir(ref.path, cwd) === named) return written
  const [place] = await filesMeant(computer, ref, [ref]).catch(ifRefused([]))
  return { ...written, ...place }
}

const isAgents = (computer: Computer, projectId = '') =>
  computer.live.projects.get(projectId)?.kind === 'group'

const MOST_FOLDERS = 6

/** A Tarnbot or coordinator works in a folder of its own, for projects with theirs: what it names may lie in any. */
async function foldersOf(computer: Computer, { projectId, worktreePath }: FileScope): Promise<Folder[]> {
  const cwd = await projectFolderOf(computer, { path: '', projectId, worktreePath })
  const own = cwd ? [{ projectId, worktreePath, cwd }] : []
  if (!isAgents(computer, projectId)) return own
  const { agents } = stateOf(computer)
  const tarnbots = await agents.summaries().catch(ifUnsupported([]))
  const agent = [...tarnbots, ...agents.knownHubs()].find(each => each.projectId === projectId)
  const linked = (agent?.linkedProjectIds ?? []).flatMap(id => {
    const cwd = computer.live.projects.get(id)?.workspaceRoot
    return cwd ? { projectId: id, worktreePath: undefined, cwd } : []
  })
  return [...own, ...linked].slice(0, MOST_FOLDERS)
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

/** Outside of its projects the computer only tells of what it would hand out. */
async function fileBy(
  computer: Computer,
  folders: readonly Folder[],
  path: string,
): Promise<FilePlace | null> {
  const outside = folders.map(({ projectId, cwd }) => pathOutside(computer, { path, projectId }, cwd))
  if (outside.includes(null)) {
    const inside = folders.filter((_, i) => outside[i] === null)
    const found = await Promise.all(inside.map(folder => fileIn(computer, folder, path)))
    return found.find(file => file !== null) ?? null
  }
  const whole = outside[0] ?? path
  if (!isAbsolutePath(whole) || callsAnotherHost(whole)) return null
  const underWay = looks(computer)
  const look = () =>
    grantFor(computer, whole)
      .then(() => ({ path: whole }), ifRefused(null))
      .finally(() => underWay.delete(whole))
  const looking = underWay.get(whole) ?? look()
  underWay.set(whole, looking)
  return looking
}

/** The turns of a chat name the same files, and ask at the same time. */
const looks = oncePer((_: Computer) => new Map<string, Promise<FilePlace | null>>())

async function fileIn(
  computer: Computer,
  { cwd, ...folder }: Folder,
  path: string,
): Promise<FilePlace | null> {
  if (callsAnotherHost(path, cwd)) return null
  const found = await askerIn(computer, cwd)(relativeInsideDir(path, cwd) || path)
  return found ? { ...folder, path: found } : null
}

/** One for each that was asked, at its place. */
const found = optional(list(or<string | null>(text, null)))
const references = record({ paths: found, relativePaths: found })

type Asker = (path: string) => Promise<string | null | undefined>
const askers = oncePer((_: Computer) => new Map<string, Asker>())

/** What many rows of a chat ask for goes together. */
function askerIn(computer: Computer, cwd: string): Asker {
  const known = askers(computer)
  const asker = known.get(cwd) ?? inBatches(paths => filesAt(computer, cwd, paths))
  known.set(cwd, asker)
  return asker
}

/** For one name that no file can have the computer refuses the whole question: the others are asked for without it. */
async function filesAt(
  computer: Computer,
  cwd: string,
  relativePaths: readonly string[],
  isFolderKnown = false,
): Promise<readonly (string | null | undefined)[]> {
  const question = { cwd, relativePaths }
  try {
    const reply = await computer.ask('projects.resolveWorkspaceFileReferences', question, references)
    const answers = reply.paths ?? reply.relativePaths ?? []
    return relativePaths.map((_, i) => answers[i] ?? null)
  } catch (failure) {
    if (!(failure instanceof ComputerRefused && failure.delivery === 'refused')) throw failure
    const half = relativePaths.length >> 1
    if (half === 0) return [undefined]
    // Or for its folder, and then any name is refused.
    if (!isFolderKnown && (await filesAt(computer, cwd, ['README.md']))[0] === undefined) return []
    const halves = [relativePaths.slice(0, half), relativePaths.slice(half)]
    return (await Promise.all(halves.map(paths => filesAt(computer, cwd, paths, true)))).flat()
  }
}

/** The computer's own no. Without its answer nobody knows. */
export const ifRefused =
  <Instead>(instead: Instead) =>
  (failure: unknown): Instead => {
    if (deliveryAfter(failure) !== 'refused') throw failure
    return instead
  }
