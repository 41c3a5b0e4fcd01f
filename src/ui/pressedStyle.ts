/** How a control looks under the finger that has no look of its own for it. */
export const PRESSED_STYLE = { opacity: 0.6 }
