// Identifies the chat that a screen shows.
import type { Project } from '@/tarn/adapter/workspaceCatalog'

export interface ProjectAndChat {
  /** For a chat without a project or in a hub, this is a placeholder with `container: true`. */
  project: Project
  /** Undefined for a chat that hasn't started. */
  sessionId?: string
}

export const projectAndChatKey = ({ project, sessionId = '' }: ProjectAndChat) => `${project.id}:${sessionId}`

/**
 * Returns undefined for the placeholder of a chat without a project, because requests accept only the ids of real
 * projects.
 */
export const projectIdUnlessPlaceholder = ({ container, id }: Project) => (container ? undefined : id)
