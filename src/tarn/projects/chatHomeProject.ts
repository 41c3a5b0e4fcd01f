// Chats that the user starts outside of any project still need a project on the computer. This project is called "Home"
// and uses the user's home folder.
import type { DesktopProject, Thread } from '../live/projectAndThreadRecords'
import { workspaceRootsEqual } from './workspaceRoots'

/** Folders that the computer has reported. */
export interface WorkspacePaths {
  homeDir: string | null
  /** The folder for chats, if the computer has one. */
  chatWorkspaceRoot: string | null
}

/** Sent to the computer, so it is never translated. */
export const CHAT_HOME_TITLE = 'Home'

type ProjectFields = Pick<DesktopProject, 'title' | 'workspaceRoot' | 'kind'>

function usesHomeOrChatFolder({ workspaceRoot }: ProjectFields, paths: WorkspacePaths): boolean {
  const home = paths.homeDir?.trim()
  if (!home) return false
  const chatFolder = paths.chatWorkspaceRoot?.trim() || home
  return workspaceRootsEqual(workspaceRoot, chatFolder) || workspaceRootsEqual(workspaceRoot, home)
}

/** Whether the project can serve as "Home". */
export function isChatHomeCandidate(project: ProjectFields, paths: WorkspacePaths): boolean {
  return (
    (project.kind === 'chat' || project.title === CHAT_HOME_TITLE) && usesHomeOrChatFolder(project, paths)
  )
}

/** True for a "Home" project that contains the user's chats, but still has the kind "project" instead of "chat". */
function isUnmarkedChatHome(project: ProjectFields, paths: WorkspacePaths | null): boolean {
  return (
    paths !== null &&
    (project.kind ?? 'project') === 'project' &&
    project.title === CHAT_HOME_TITLE &&
    usesHomeOrChatFolder(project, paths)
  )
}

/** True for the user's own projects, and false for projects that only contain chats, Tarnbots or hubs. */
export function isOrdinaryProject(project: ProjectFields, paths: WorkspacePaths | null): boolean {
  return (project.kind ?? 'project') === 'project' && !isUnmarkedChatHome(project, paths)
}

export function isChatContainer(project: ProjectFields, paths: WorkspacePaths | null): boolean {
  return project.kind === 'chat' || isUnmarkedChatHome(project, paths)
}

/**
 * Separates the user's own projects from the projects that only contain chats. Projects for Tarnbots and hubs are in
 * neither list.
 */
export function placesOf<Project extends ProjectFields>(
  projects: Iterable<Project>,
  paths: WorkspacePaths | null,
): { own: Project[]; containers: Project[] } {
  const own: Project[] = []
  const containers: Project[] = []
  for (const project of projects) {
    if (isOrdinaryProject(project, paths)) own.push(project)
    else if (isChatContainer(project, paths)) containers.push(project)
  }
  return { own, containers }
}

/** Returns the id of the project that is best suited as "Home". Prefers projects that already contain chats. */
export function findChatHome(
  projects: Iterable<DesktopProject>,
  threads: Iterable<Pick<Thread, 'projectId'>>,
  paths: WorkspacePaths,
): string | null {
  const projectIdsWithChats = new Set([...threads].map(({ projectId }) => projectId))
  const home = paths.homeDir?.trim()
  let best: { id: string; score: number } | null = null
  for (const project of projects) {
    if (!isChatHomeCandidate(project, paths)) continue
    const score =
      (projectIdsWithChats.has(project.id) ? 8 : 0) +
      (project.kind === 'chat' ? 4 : 0) +
      (home && workspaceRootsEqual(project.workspaceRoot, home) ? 2 : 0) +
      (project.title === CHAT_HOME_TITLE ? 1 : 0)
    if (!best || score > best.score) best = { id: project.id, score }
  }
  return best?.id ?? null
}

const REFUSAL_PREFIX = "Orchestration command invariant failed (project.create): Project '"
const REFUSAL_MIDDLE = "' already uses workspace root '"

/**
 * If the computer's error message says that another project already uses the folder, returns the id of that project.
 */
export function duplicateProjectId(creationErrorMessage: string): string | null {
  if (!creationErrorMessage.startsWith(REFUSAL_PREFIX)) return null
  const end = creationErrorMessage.indexOf(REFUSAL_MIDDLE, REFUSAL_PREFIX.length + 1)
  return end < 0 ? null : creationErrorMessage.slice(REFUSAL_PREFIX.length, end)
}
