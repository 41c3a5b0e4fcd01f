// Looks on the computer for the files that agents name.
import type { Computer } from '../adapter/computer'
import { grantFor } from '../adapter/grantFor'
import type { FileScope, PathRef } from '../conversation/types'
import { callsAnotherHost, isAbsolutePath, relativeInsideDir } from '../files/paths'
import { type FileName, whichFiles } from '../files/whichFile'
import { deliveryAfter, ifUnsupported, MISSING, type TarnRpcError } from '../link/failures'
import { list, optional, or, record, text } from '../shapes/shapes'
import { stateOf } from '../tarnbots/moduleState'

type FilePlace = Pick<PathRef, 'projectId' | 'worktreePath' | 'path'>

/** One for each that was asked, at its place. */
const found = optional(list(or<string | null>(text, null)))
const references = record({ paths: found, relativePaths: found })

/** One for each name: where it lies, or null where the computer has no such file. */
export async function filesMeant(computer: Computer, scope: FileScope, names: readonly FileName[]) {
  return lookIn(computer, await foldersOf(computer, scope), names)
}

function lookIn(computer: Computer, folders: readonly Folder[], names: readonly FileName[]) {
  return whichFiles(names, async paths => {
    const found = await Promise.all(
      folders.map((folder, i) => {
        const files = filesIn(computer, folder, paths)
        // Another project of a Tarnbot's may be gone.
        return i > 0 ? files.catch(ifRefused([])) : files
      }),
    )
    const isOutside = (path: string) =>
      isAbsolutePath(path) && folders.every(({ cwd }) => relativeInsideDir(path, cwd) === null)
    return Promise.all(
      paths.map((path, i) =>
        isOutside(path) ? fileOutside(computer, path) : (found.find(files => files[i])?.[i] ?? null),
      ),
    )
  })
}

/** The file that a name in a reply leads to. Where there is none, the computer says so when it is read. */
export async function fileMeant(computer: Computer, ref: PathRef): Promise<PathRef> {
  const { named = ref.path, ...guess } = ref
  const written = { ...guess, path: named }
  if (named === ref.path && (isAbsolutePath(named) || !isTarnbots(computer, ref.projectId))) return written
  const folders = await foldersOf(computer, ref)
  const isSame = folders.length === 1 && relativeInsideDir(ref.path, folders[0]!.cwd) === named
  const [place] = isSame ? [] : await lookIn(computer, folders, [ref]).catch(ifRefused([]))
  return { ...written, ...place }
}

const isTarnbots = (computer: Computer, projectId = '') =>
  computer.live.projects.get(projectId)?.kind === 'group'

interface Folder extends Pick<FileScope, 'projectId' | 'worktreePath'> {
  cwd: string
}

const MOST_FOLDERS = 6

/** A Tarnbot works in a folder of its own, for projects with theirs: what it names may lie in any of them. */
async function foldersOf(computer: Computer, { projectId, worktreePath }: FileScope): Promise<Folder[]> {
  if (!projectId) return []
  const cwd = await computer.cwd(projectId, worktreePath).catch(failure => {
    if ((failure as TarnRpcError).code !== MISSING) throw failure
  })
  const own = cwd ? [{ projectId, worktreePath, cwd }] : []
  if (!isTarnbots(computer, projectId)) return own
  const agents = await stateOf(computer).agents.summaries().catch(ifUnsupported([]))
  const linked = agents.find(agent => agent.projectId === projectId)?.linkedProjectIds ?? []
  const others = linked.flatMap(id => {
    const cwd = computer.live.projects.get(id)?.workspaceRoot
    return cwd ? { projectId: id, worktreePath: undefined, cwd } : []
  })
  return [...own, ...others].slice(0, MOST_FOLDERS)
}

async function filesIn(
  computer: Computer,
  { cwd, ...folder }: Folder,
  paths: readonly string[],
): Promise<(FilePlace | null)[]> {
  const inside = new Map<string, string>()
  for (const path of paths) {
    const relative = isAbsolutePath(path) ? relativeInsideDir(path, cwd) : path
    if (relative && !callsAnotherHost(path, cwd)) inside.set(path, relative)
  }
  if (inside.size === 0) return []
  const question = { cwd, relativePaths: [...inside.values()] }
  const reply = await computer.ask('projects.resolveWorkspaceFileReferences', question, references)
  const found = reply.paths ?? reply.relativePaths ?? []
  const places = new Map([...inside.keys()].map((path, i) => [path, found[i]]))
  return paths.map(path => {
    const place = places.get(path)
    return place ? { ...folder, path: place } : null
  })
}

/** Outside of its projects the computer only tells of what it would hand out. */
const fileOutside = (computer: Computer, path: string): Promise<FilePlace | null> =>
  grantFor(computer, path).then(() => ({ path }), ifRefused(null))

/** The computer's own no. Without its answer nobody knows. */
const ifRefused =
  <Instead>(instead: Instead) =>
  (failure: unknown): Instead => {
    if (deliveryAfter(failure) !== 'refused') throw failure
    return instead
  }
