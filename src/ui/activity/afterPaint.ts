// For what may wait until the user sees the change that asked for it.

interface Waiting {
  readonly run: () => void
}

/** What was asked for since the last frame. It goes together: each frame that is asked for holds up the change itself. */
let asked: Set<Waiting> | null = null

/** Runs when what was just drawn is on the display. */
export function afterPaint(run: () => void): () => void {
  asked ??= soon()
  const together = asked
  const waiting = { run }
  together.add(waiting)
  return () => together.delete(waiting)
}

function soon(): Set<Waiting> {
  const together = new Set<Waiting>()
  requestAnimationFrame(() => {
    asked = null
    // This one still comes before the display has it.
    requestAnimationFrame(() => {
      for (const { run } of together) runAlone(run)
    })
  })
  return together
}

/** What fails keeps nothing else from running. */
function runAlone(run: () => void): void {
  try {
    run()
  } catch (failure) {
    setTimeout(() => {
      throw failure
    })
  }
}
