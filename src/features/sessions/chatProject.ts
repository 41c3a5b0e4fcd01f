// Finds the project to which a chat belongs. Chats that belong to none use a placeholder with the id `NO_PROJECT_ID`,
// so that URLs and drafts need no special case.
import type { Catalog, Project } from '@/tarn/adapter/workspaceCatalog'
import { NO_PROJECT_ID } from '@/tarn/models/newChatSettings'

export { NO_PROJECT_ID }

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

/** Returns the project of a chat. `projectIdOrPath` is a project id or, in older URLs, a project's folder path. */
export function chatPlace(projects: readonly Project[], projectIdOrPath: string): Project | undefined {
  if (projectIdOrPath === NO_PROJECT_ID) return noProject()
  return (
    projects.find(({ id }) => id === projectIdOrPath) ?? projects.find(({ path }) => path === projectIdOrPath)
  )
}

/** The project selected on the home screen for the next chat, if any. */
export function homeProject(
  projects: readonly Project[],
  projectIdOrPath?: string | null,
): Project | undefined {
  if (!projectIdOrPath || projectIdOrPath === NO_PROJECT_ID) return undefined
  return projects.find(({ id, path }) => id === projectIdOrPath || path === projectIdOrPath)
}

interface ChatOrigin {
  projectId?: string
  /** The hub that the chat works for. */
  hubId?: string | null
}

/**
 * Returns the path of the page on which a chat opens. Chats of a Tarnbot or hub open on its page, all others on the
 * page of their project.
 */
export function chatUrlPath(
  { tarnbots, hubChats = [] }: Pick<Catalog, 'tarnbots' | 'hubChats'>,
  chatId: string,
  { projectId, hubId }: ChatOrigin,
): string {
  const [encodedChatId, encodedProjectId] = [chatId, projectId || NO_PROJECT_ID].map(encodeURIComponent)
  const tarnbot = tarnbots.find(each => each.chatId === chatId)
  if (tarnbot) return `/tarnbot/${encodeURIComponent(tarnbot.id)}`
  const ownHub = hubChats.find(({ id, own }) => own && id === chatId)
  if (ownHub) return `/hub-chat/${encodeURIComponent(ownHub.hubId)}`
  const hub = hubId ?? hubChats.find(each => each.hubId === projectId)?.hubId
  if (hub) return `/hub-chat/${encodeURIComponent(hub)}?threadId=${encodedChatId}`
  // A Tarnbot's own folder isn't a project that the user knows. Treat chats in it as chats without a project.
  const isTarnbotFolder = tarnbots.some(({ id }) => id === projectId)
  return `/project/${isTarnbotFolder ? NO_PROJECT_ID : encodedProjectId}/session/${encodedChatId}`
}
