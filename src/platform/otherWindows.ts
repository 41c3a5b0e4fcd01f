// A phone's app has one window, which knows what it does itself.
export const otherWindows = {
  /** Which window this is, also after a reload. */
  own: () => '',
  /** Told when another one changed what is stored. */
  onStored: (_: () => void) => () => {},
  startAnew(): void {},
}
