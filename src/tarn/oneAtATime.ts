// For what is read whole again whenever something about it changed, however often that happens.

/**
 * One reading runs at a time. Whoever asks meanwhile waits for one more, which then knows all that has happened, so
 * an older state never comes last. `read` must not reject.
 */
export function oneAtATime(read: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let again = false
  const readUntilCurrent = async () => {
    do {
      again = false
      await read()
    } while (again)
    running = null
  }
  return () => {
    if (running) again = true
    else running = readUntilCurrent()
    return running
  }
}
