// Browsers have their own profiler.
export const performanceTracer = { begin: (_section: string): boolean => false, end: (): void => {} }
