// The menu of an open chat, with details that only git on the computer knows: the chat's working copy and its changed
// files.
import { useEffect, useState } from 'react'
import { useProjectWorktrees } from '@/features/projects/useProjectWorktrees'
import { NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { useChatSummary, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { ChatMenu } from './ChatMenu'
import { useGitChangedFileCount } from './useGitChangedFileCount'

interface SessionMenuProps {
  project: Project
  sessionId: string
  harness?: string
  onSearch?: () => void
  onOpenApps?: () => void
}

/** The computer runs git for a chat only after the user has stayed in it for this long. */
const GIT_QUERY_DELAY_MS = 900

export function SessionMenu({ project, sessionId, ...rest }: SessionMenuProps) {
  const session = useChatSummary(sessionId)
  // True if the chat's project isn't among `routeProjects`. A chat without a project, or one that
  // isn't listed yet, counts as not owned.
  const isOwnedByAgent = useWorkspaceSelector(
    ({ routeProjects }) =>
      session !== undefined &&
      session.projectId !== NO_PROJECT_ID &&
      !routeProjects.some(({ id }) => id === session.projectId),
  )
  const hasStayed = useHasStayedInChat(`${project.id}:${sessionId}`)
  const isInProject = !project.container
  const branch = session?.branch || project.branch
  // The summary names a branch but no path, so the path has to be looked up. With the project on
  // `main` and the chat on `fix` this is true. With both on `main`, or no branch in the summary,
  // it is false.
  const isOnOtherBranch = isInProject && !session?.worktreePath && branch !== '' && branch !== project.branch
  const { worktrees, loaded } = useProjectWorktrees(project.id, hasStayed && isOnOtherBranch)
  const worktreePath =
    session?.worktreePath ||
    (isOnOtherBranch ? worktrees.find(({ name }) => name === branch)?.path : undefined)
  // On another branch, this waits for the list of copies. Otherwise the first query would go out
  // without a path and count the changes in the project's own folder.
  const changedFileCount = useGitChangedFileCount(
    project.id,
    hasStayed && isInProject && (loaded || !isOnOtherBranch),
    worktreePath,
  )
  return (
    <ChatMenu
      project={project}
      sessionId={sessionId}
      session={session}
      isOwnedByAgent={isOwnedByAgent}
      worktreePath={worktreePath}
      changedFileCount={changedFileCount}
      {...rest}
    />
  )
}

/**
 * Stores the key instead of a boolean. After a switch from `p:1` to `p:2` the comparison is false
 * in that same render, before any effect has run.
 */
function useHasStayedInChat(chatKey: string): boolean {
  const [stayedChatKey, setStayedChatKey] = useState<string | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setStayedChatKey(chatKey), GIT_QUERY_DELAY_MS)
    // Leaving the chat before the delay is over cancels the timer, so quickly passing through
    // chats starts no git queries.
    return () => clearTimeout(timer)
  }, [chatKey])
  return stayedChatKey === chatKey
}
