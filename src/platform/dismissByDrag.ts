/** Dragging a list puts the keyboard away. */
export const dismissByDrag = 'on-drag' as const
