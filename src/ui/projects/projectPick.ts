// Tells the waiting new-chat screens which project was chosen elsewhere. Nobody waiting: the choice is lost.
type PickListener = (projectId: string) => void

const listeners = new Set<PickListener>()

/** True when someone heard it. */
export function pickProject(projectId: string): boolean {
  const hearing = [...listeners]
  for (const listener of hearing) listener(projectId)
  return hearing.length > 0
}

export function onProjectPick(listener: PickListener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}
