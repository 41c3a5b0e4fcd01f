/** The style of a pressed control that has no specific style for this state. */
export const PRESSED_STYLE = { opacity: 0.6 }
