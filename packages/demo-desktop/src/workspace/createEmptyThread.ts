// A thread in which nothing has happened yet.
import type { ModelSelection, Thread } from './workspaceTypes.ts'

interface ThreadStart {
  id: string
  projectId: string
  title: string
  modelSelection: ModelSelection
  /**
   * Becomes both `createdAt` and `updatedAt`, so the two are equal in a new thread.
   */
  at: string
}

/**
 * Takes `at` out of the rest, so that the spread copies only fields that keep their names and the
 * thread gets no `at` of its own.
 */
export function createEmptyThread({ at, ...start }: ThreadStart): Thread {
  // The object and its three arrays are new on every call, so threads don't share lists.
  return {
    ...start,
    runtimeMode: 'approval-required',
    interactionMode: 'default',
    branch: null,
    worktreePath: null,
    latestTurn: null,
    session: null,
    hasPendingApprovals: false,
    hasPendingUserInput: false,
    createdAt: at,
    updatedAt: at,
    latestUserMessageAt: null,
    isPinned: false,
    archivedAt: null,
    parentThreadId: null,
    subagentAgentId: null,
    sidechatSourceThreadId: null,
    spaceItem: null,
    lastKnownPr: null,
    messages: [],
    activities: [],
    pendingInteractions: [],
  }
}
