// Browsers have their own profiler.
export const trace = { begin: (_section: string): boolean => false, end: (): void => {} }
