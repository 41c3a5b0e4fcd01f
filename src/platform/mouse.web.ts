// The browser's twin: a laptop. What touches a phone's display, or a tablet's, hovers over nothing.
export const MOUSE_MEDIA_QUERY = '(hover: hover) and (pointer: fine)'
const mouse = globalThis.matchMedia?.(MOUSE_MEDIA_QUERY)

/** Asked when it matters: some laptops become tablets. */
export const hasMouse = (): boolean => mouse?.matches ?? false
