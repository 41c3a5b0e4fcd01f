/** Dragging a list closes the keyboard. */
export const KEYBOARD_DISMISS_MODE = 'on-drag' as const
