// Finds or creates the computer's "Home" project, which contains the chats that users start outside of any project.
// Another device may create it at the same time.
import type { Clock } from '../clock'
import { TarnRpcError } from '../link/requestErrors'
import type { DesktopProject, Thread } from '../live/projectAndThreadRecords'
import { copy } from '../words/userFacingCopy'
import {
  CHAT_HOME_TITLE,
  duplicateProjectId,
  findChatHome,
  isChatHomeCandidate,
  isOrdinaryProject,
  type WorkspacePaths,
} from './chatHomeProject'

export interface ChatHomeProjectToCreate {
  projectId: string
  kind: 'chat'
  title: string
  workspaceRoot: string
}

export interface ChatHomeResolverDependencies {
  /** Resolves when the computer's projects have been loaded. */
  ready(): Promise<unknown>
  projects(): Iterable<DesktopProject>
  threads(): Iterable<Thread>
  paths(): Promise<WorkspacePaths>
  newId(): string
  create(home: ChatHomeProjectToCreate): Promise<unknown>
  /** Turns an ordinary project into the home for chats. */
  markChat(projectId: string): Promise<unknown>
  /** Calls `probe` repeatedly until it finds something. Resolves to null if it finds nothing for a while. */
  appears<Found>(probe: () => Found | null): Promise<Found | null>
}

/** Returns a function that finds the id of the home project. Simultaneous calls share one search. */
export function chatHomeResolver(dependencies: ChatHomeResolverDependencies): () => Promise<string> {
  let running: Promise<string> | null = null
  return () => {
    running ??= resolveChatHome(dependencies).finally(() => {
      running = null
    })
    return running
  }
}

async function resolveChatHome(dependencies: ChatHomeResolverDependencies): Promise<string> {
  await dependencies.ready()
  const paths = await dependencies.paths()
  const workspaceRoot = paths.homeDir?.trim()
  if (!workspaceRoot) throw new TarnRpcError(copy.chatsNotReady)

  const find = () => findChatHome(dependencies.projects(), dependencies.threads(), paths)
  const existingId = find()
  if (existingId) return existingId

  const projectId = dependencies.newId()
  try {
    await dependencies.create({ projectId, kind: 'chat', title: CHAT_HOME_TITLE, workspaceRoot })
  } catch (refusal) {
    return findCompetingHome(dependencies, paths, find, refusal)
  }
  await dependencies.appears(() => findProject(dependencies, projectId))
  return projectId
}

/**
 * Called if this phone couldn't create a "Home" project. Either another device is creating it, so wait for it. Or the
 * user has opened the home folder as an ordinary project. The computer allows only one project in a folder, so the chats
 * then belong to that project.
 */
async function findCompetingHome(
  dependencies: ChatHomeResolverDependencies,
  paths: WorkspacePaths,
  find: () => string | null,
  refusal: unknown,
): Promise<string> {
  const existingProjectId = duplicateProjectId(refusal instanceof Error ? refusal.message : String(refusal))
  const home = await dependencies.appears(() => {
    const project = findProject(dependencies, find() ?? existingProjectId)
    return project && (isChatHomeCandidate(project, paths) || isOrdinaryProject(project, paths))
      ? project
      : null
  })
  if (!home) throw refusal
  if (home.kind !== 'chat' && isChatHomeCandidate(home, paths)) await dependencies.markChat(home.id)
  return home.id
}

function findProject(dependencies: ChatHomeResolverDependencies, id: string | null): DesktopProject | null {
  for (const project of dependencies.projects()) if (project.id === id) return project
  return null
}

const MAX_PROBES = 20
const PROBE_INTERVAL_MS = 150

/** Returns a function that calls its probe repeatedly, for up to about three seconds. */
export function createPollUntilFound(clock: Clock): ChatHomeResolverDependencies['appears'] {
  return async probe => {
    for (let attempt = 0; attempt < MAX_PROBES; attempt++) {
      const result = probe()
      if (result) return result
      await new Promise<void>(resolve => {
        clock.after(PROBE_INTERVAL_MS, resolve)
      })
    }
    return probe()
  }
}
