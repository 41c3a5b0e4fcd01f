// For what is read whole again whenever something about it changed, however often that happens.

/**
 * One reading runs at a time. Whoever asks meanwhile waits for one more, which then knows all that has happened, so
 * an older state never comes last. `read` must not reject.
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
