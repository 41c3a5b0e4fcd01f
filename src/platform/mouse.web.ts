// The browser's twin: a laptop. What touches a phone's display, or a tablet's, hovers over nothing.
const mouse = globalThis.matchMedia?.('(hover: hover) and (pointer: fine)')

/** Asked when it matters: some laptops become tablets. */
export const hasMouse = (): boolean => mouse?.matches ?? false
