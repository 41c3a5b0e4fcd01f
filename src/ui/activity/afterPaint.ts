// Delays work until the user can see the change that requested it.

interface PendingCallback {
  readonly run: () => void
}

/**
 * Callbacks that wait for the next frame. They share one frame request, because more requests would delay the change
 * that the user is waiting for.
 */
let pendingBatch: Set<PendingCallback> | null = null

/** Calls `run` once the latest render is on the display. Returns a function that cancels the call. */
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
    // The change isn't displayed yet when this callback runs, so wait for one more frame.
    requestAnimationFrame(() => {
      for (const { run } of batch) runIsolated(run)
    })
  })
  return batch
}

/**
 * Calls one callback. An error doesn't stop the other callbacks, but is thrown again in a timer, so that it's reported.
 */
function runIsolated(run: () => void): void {
  try {
    run()
  } catch (failure) {
    setTimeout(() => {
      throw failure
    })
  }
}
