// Where a chat is filed. One without a project has a place id of its own, so that addresses and drafts need no
// special case.
import type { Catalog, Project } from '@/tarn/adapter/records'

export const NO_PROJECT_ID = 'no-project'

export function noProject(): Project {
  return {
    id: NO_PROJECT_ID,
    name: '',
    path: '',
    machine: '',
    branch: '',
    color: '',
    additions: 0,
    deletions: 0,
    busy: false,
    container: true,
  }
}

/** A place is named by its project's id or, in older addresses, by its path. */
export function chatPlace(projects: readonly Project[], projectIdOrPath: string): Project | undefined {
  if (projectIdOrPath === NO_PROJECT_ID) return noProject()
  return (
    projects.find(({ id }) => id === projectIdOrPath) ?? projects.find(({ path }) => path === projectIdOrPath)
  )
}

/** The project that the chat home stands in, if any. */
export function homeProject(
  projects: readonly Project[],
  projectIdOrPath?: string | null,
): Project | undefined {
  if (!projectIdOrPath || projectIdOrPath === NO_PROJECT_ID) return undefined
  return projects.find(({ id, path }) => id === projectIdOrPath || path === projectIdOrPath)
}

interface ChatOrigin {
  projectId?: string
  /** The hub that it works for. */
  hubId?: string | null
}

/**
 * The address at which a chat is read, whoever names it: that of the Tarnbot or hub whose own chat it is, or in whose
 * folder it works, else that of its project.
 */
export function chatUrlPath(
  { tarnbots, hubChats = [] }: Pick<Catalog, 'tarnbots' | 'hubChats'>,
  chatId: string,
  { projectId, hubId }: ChatOrigin,
): string {
  const [chat, place] = [chatId, projectId || NO_PROJECT_ID].map(encodeURIComponent)
  const tarnbot = tarnbots.find(each => each.chatId === chatId)
  if (tarnbot) return `/tarnbot/${encodeURIComponent(tarnbot.id)}`
  const ownHub = hubChats.find(({ id, own }) => own && id === chatId)
  if (ownHub) return `/hub-chat/${encodeURIComponent(ownHub.hubId)}`
  const hub = hubId ?? hubChats.find(each => each.hubId === projectId)?.hubId
  if (hub) return `/hub-chat/${encodeURIComponent(hub)}?threadId=${chat}`
  // What a Tarnbot begins in its own folder belongs to no project that people know.
  const isTarnbotFolder = tarnbots.some(({ id }) => id === projectId)
  return `/project/${isTarnbotFolder ? NO_PROJECT_ID : place}/session/${chat}`
}
