// Passes the project that the user has selected, for example on the projects page, to all open new-chat screens. If
// none is open, the selection is lost, unless it was made with `passProjectToNewChatScreen`.
type PickListener = (projectId: string) => void

const listeners = new Set<PickListener>()
/** How long a screen may take to open. */
const MAX_OPENING_MS = 3000
let pendingPick: { projectId: string; at: number } | null = null

/**
 * Like `pickProject`, but for a new-chat screen that was just requested. If the screen isn't mounted yet, for example
 * after a reload on another page, it receives the selection when it opens.
 */
export function passProjectToNewChatScreen(projectId: string): void {
  if (!pickProject(projectId)) pendingPick = { projectId, at: Date.now() }
}

/** Returns whether a screen received the selection. */
export function pickProject(projectId: string): boolean {
  const receivers = [...listeners]
  for (const listener of receivers) listener(projectId)
  return receivers.length > 0
}

export function onProjectPick(listener: PickListener): () => void {
  listeners.add(listener)
  if (pendingPick && Math.abs(Date.now() - pendingPick.at) < MAX_OPENING_MS) listener(pendingPick.projectId)
  pendingPick = null
  return () => {
    listeners.delete(listener)
  }
}
