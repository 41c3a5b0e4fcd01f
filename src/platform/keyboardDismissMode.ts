/** Dragging a list puts the keyboard away. */
export const KEYBOARD_DISMISS_MODE = 'on-drag' as const
