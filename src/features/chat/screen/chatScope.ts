// Which chat a screen shows.
import type { Project } from '@/tarn/adapter/records'

export interface ProjectAndChat {
  /** One marked as `container` stands for a chat outside any project. */
  project: Project
  /** Absent for a chat that has not started. */
  sessionId?: string
}

export const projectAndChatKey = ({ project, sessionId = '' }: ProjectAndChat) => `${project.id}:${sessionId}`

/** The id of a real project, for requests that take one. */
export const projectIdUnlessContainer = ({ container, id }: Project) => (container ? undefined : id)
