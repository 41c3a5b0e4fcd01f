/** For what the computer must be there for: it shows, and takes no touches. */
export const disabledWhileOfflineProps = (isOffline: boolean) =>
  isOffline ? ({ 'aria-disabled': true, style: { opacity: 0.4, pointerEvents: 'none' } } as const) : {}
