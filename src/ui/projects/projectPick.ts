// Tells the waiting new-chat screens which project was chosen elsewhere. Nobody waiting: the choice is lost, unless the
// screen is just being opened for it.
type PickListener = (projectId: string) => void

const listeners = new Set<PickListener>()
/** So long a screen may take to open. */
const MAX_OPENING_MS = 3000
let pendingPick: { projectId: string; at: number } | null = null

/** For the new-chat screen that was just asked for: it may not stand yet, as after a reload on another page. */
export function pickProjectForNewChatScreen(projectId: string): void {
  if (!pickProject(projectId)) pendingPick = { projectId, at: Date.now() }
}

/** True when someone heard it. */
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
