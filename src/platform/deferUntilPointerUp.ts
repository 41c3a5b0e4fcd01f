/**
 * Wraps the handler of a long press that copies something or opens a system dialog. Only browsers have to delay it
 * until the finger is lifted.
 */
export const deferUntilPointerUp = (action: () => void): (() => void) => action
