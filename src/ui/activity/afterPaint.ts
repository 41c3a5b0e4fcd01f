// For what may wait until the user sees the change that asked for it.

/** Runs when what was just drawn is on the display. */
export function afterPaint(run: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    // This one still comes before the display has it.
    frame = requestAnimationFrame(run)
  })
  return () => cancelAnimationFrame(frame)
}
