/** How a control looks under the finger that has no look of its own for it. */
export const PRESSED = { opacity: 0.6 }
