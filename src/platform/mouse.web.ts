// Matches laptops, but not phones and tablets, where a finger can't hover.
export const MOUSE_MEDIA_QUERY = '(hover: hover) and (pointer: fine)'
const mouse = globalThis.matchMedia?.(MOUSE_MEDIA_QUERY)

/** Checked on each call, because some laptops can be turned into tablets. */
export const hasMouse = (): boolean => mouse?.matches ?? false
