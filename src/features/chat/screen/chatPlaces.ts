// Which chat a screen shows, and where a new one will work.
import type { Project } from '@/tarn/adapter/records'

export interface ChatPlace {
  /** One marked as `container` stands for a chat outside any project. */
  project: Project
  /** Absent for a chat that has not started. */
  sessionId?: string
  /** The copy of the project that the agent works in. */
  worktreePath?: string
}

/** Where the agent of a new chat works: the project's own folder, a new copy of it, or one that exists. */
export type CopyChoice =
  { mode: 'current' } | { mode: 'new' } | { mode: 'existing'; path: string; name: string }

export const scopeOf = ({ project, sessionId = '' }: ChatPlace) => `${project.id}:${sessionId}`

/** The id of a real project, for requests that take one. */
export const projectIdOf = ({ container, id }: Project) => (container ? undefined : id)
