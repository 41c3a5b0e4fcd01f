// Prevents simultaneous calls of a function that reads or saves the same data.

/**
 * Returns a function that calls the given one, but never twice at the same time. Calls during a run wait for one more
 * run, so that it includes the latest changes. The given function must not reject.
 */
export function coalesceCalls(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let shouldRepeat = false
  const runUntilCurrent = async () => {
    do {
      shouldRepeat = false
      await run()
    } while (shouldRepeat)
    running = null
  }
  return () => {
    if (running) shouldRepeat = true
    else running = runUntilCurrent()
    return running
  }
}
