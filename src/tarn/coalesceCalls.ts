// Combines repeated reads of data that can only be read as a whole.

/**
 * Returns a function that calls `read`, but never twice at the same time. Calls during a read wait for one more read,
 * so that they get the newest data. `read` must not reject.
 */
export function coalesceCalls(read: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let shouldRepeat = false
  const readUntilCurrent = async () => {
    do {
      shouldRepeat = false
      await read()
    } while (shouldRepeat)
    running = null
  }
  return () => {
    if (running) shouldRepeat = true
    else running = readUntilCurrent()
    return running
  }
}
