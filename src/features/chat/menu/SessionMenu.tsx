// The menu of an open chat, with what only the computer's git knows: where the chat works and how much it changed.
import { useEffect, useState } from 'react'
import { useProjectWorktrees } from '@/features/projects/useProjectWorktrees'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace, useOpenChat } from '@/features/sessions/useWorkspace'
import type { Project } from '@/tarn/adapter/records'
import { ChatMenu } from './ChatMenu'
import { useChangedFiles } from './useChangedFiles'

interface SessionMenuProps {
  project: Project
  sessionId: string
  harness?: string
  onSearch?: () => void
  onOpenApps?: () => void
}

/** Who only passes through a chat makes the computer look at nothing. */
const STAYS_AFTER_MS = 900

export function SessionMenu({ project, sessionId, ...rest }: SessionMenuProps) {
  const session = useOpenChat(sessionId)
  const isAgents = useInWorkspace(
    ({ routeProjects }) =>
      session !== undefined &&
      session.projectId !== NO_PROJECT_ID &&
      !routeProjects.some(({ id }) => id === session.projectId),
  )
  const stays = useHasStayed(`${project.id}:${sessionId}`)
  const isReal = !project.container
  const branch = session?.branch || project.branch
  const isElsewhere = isReal && !session?.worktreePath && branch !== '' && branch !== project.branch
  const { worktrees, loaded } = useProjectWorktrees(project.id, stays && isElsewhere)
  const worktreePath =
    session?.worktreePath || (isElsewhere ? worktrees.find(({ name }) => name === branch)?.path : undefined)
  const changed = useChangedFiles(project.id, stays && isReal && (loaded || !isElsewhere), worktreePath)
  return (
    <ChatMenu
      project={project}
      sessionId={sessionId}
      session={session}
      isAgents={isAgents}
      worktreePath={worktreePath}
      changed={changed}
      {...rest}
    />
  )
}

function useHasStayed(place: string): boolean {
  const [stayedIn, setStayedIn] = useState<string | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setStayedIn(place), STAYS_AFTER_MS)
    return () => clearTimeout(timer)
  }, [place])
  return stayedIn === place
}
