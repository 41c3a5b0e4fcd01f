// A phone's app has one window, which knows what it does itself.
export const otherWindows = {
  /** Told when another one changed what is stored. */
  onStored: (_: () => void) => () => {},
  startAnew(): void {},
}
