// The list of things to do that people and agents share.

export interface Todo {
  id: string
  title: string
  projectId?: string | null
  /** "urgent", "high", "medium", "low" or "none". */
  priority: string
  /** "2024-05-12" */
  dueDate?: string | null
  /** The chat that it was handed to. */
  threadId?: string | null
  /** Set when it is done. */
  completedAt?: string | null
  createdAt: string
}
