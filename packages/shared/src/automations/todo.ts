// The to-do list that people and agents share.

export interface Todo {
  id: string
  title: string
  projectId?: string | null
  /** "urgent", "high", "medium", "low" or "none". */
  priority: string
  /** "2024-05-12" */
  dueDate?: string | null
  /** The chat whose agent was given this item. */
  threadId?: string | null
  /** Set once the item is done. */
  completedAt?: string | null
  createdAt: string
}
