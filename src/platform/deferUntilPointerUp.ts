/** For a hold that opens something of the system's, or copies: phones do so while the finger is still down. */
export const deferUntilPointerUp = (action: () => void): (() => void) => action
