/**
 * Props for a view that only works with a connection to the computer. While the phone is offline, the view is dimmed
 * and ignores touches.
 */
export const disabledWhileOfflineProps = (isOffline: boolean) =>
  isOffline ? ({ 'aria-disabled': true, style: { opacity: 0.4, pointerEvents: 'none' } } as const) : {}
