// What was pressed in a form and still waits to leave the phone goes with the form.
let discards = 0

/** The user threw away what he had entered. */
export function discard(): void {
  discards++
}

/** Called with the press that saves a form. */
export function untilDiscarded(): () => boolean {
  const before = discards
  return () => discards === before
}
