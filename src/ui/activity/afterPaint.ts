// For what may wait until the user sees the change that asked for it.

interface PendingCallback {
  readonly run: () => void
}

/** What was asked for since the last frame. It goes together: each frame that is asked for holds up the change itself. */
let pendingBatch: Set<PendingCallback> | null = null

/** Runs when what was just drawn is on the display. */
export function afterPaint(run: () => void): () => void {
  pendingBatch ??= scheduleBatch()
  const batch = pendingBatch
  const callback = { run }
  batch.add(callback)
  return () => batch.delete(callback)
}

function scheduleBatch(): Set<PendingCallback> {
  const batch = new Set<PendingCallback>()
  requestAnimationFrame(() => {
    pendingBatch = null
    // This one still comes before the display has it.
    requestAnimationFrame(() => {
      for (const { run } of batch) runIsolated(run)
    })
  })
  return batch
}

/** What fails keeps nothing else from running. */
function runIsolated(run: () => void): void {
  try {
    run()
  } catch (failure) {
    setTimeout(() => {
      throw failure
    })
  }
}
