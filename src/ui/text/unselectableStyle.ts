import { hasMouse } from '@/platform/mouse'

/** The style of what stands beside words and is none of them: a mouse that selects these leaves it out. */
export const unselectableStyle = () => hasMouse() && UNSELECTABLE

// A drag that begins on it begins with the words.
const UNSELECTABLE = { userSelect: 'none', pointerEvents: 'none' } as const
