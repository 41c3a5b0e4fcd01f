// Tells the waiting new-chat screens which project was chosen elsewhere. Nobody waiting: the choice is lost, unless the
// screen is just being opened for it.
type PickListener = (projectId: string) => void

const listeners = new Set<PickListener>()
/** So long a screen may take to open. */
const OPENING_MS = 3000
let awaited: { projectId: string; at: number } | null = null

/** For the new-chat screen that was just asked for: it may not stand yet, as after a reload on another page. */
export function pickForOpening(projectId: string): void {
  if (!pickProject(projectId)) awaited = { projectId, at: Date.now() }
}

/** True when someone heard it. */
export function pickProject(projectId: string): boolean {
  const hearing = [...listeners]
  for (const listener of hearing) listener(projectId)
  return hearing.length > 0
}

export function onProjectPick(listener: PickListener): () => void {
  listeners.add(listener)
  if (awaited && Math.abs(Date.now() - awaited.at) < OPENING_MS) listener(awaited.projectId)
  awaited = null
  return () => {
    listeners.delete(listener)
  }
}
