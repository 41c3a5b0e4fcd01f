// A phone's app has one window, which knows what it does itself.
export const browserWindowSync = {
  /** Which window this is, also after a reload. */
  currentWindowId: () => '',
  /** Told when another one changed what is stored. */
  onStorageChange: (_: () => void) => () => {},
  resetWindow(): void {},
}
