import { hasMouse } from '@/platform/mouse'

/**
 * Style for content that is next to a text but isn't part of it, such as line numbers. When the user selects the text
 * with a mouse, this content isn't selected.
 */
export const unselectableStyle = () => hasMouse() && UNSELECTABLE

// Ignore the mouse, so that a drag that starts on this content selects the text next to it.
const UNSELECTABLE = { userSelect: 'none', pointerEvents: 'none' } as const
