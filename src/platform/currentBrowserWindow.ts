// Other windows in which the app is open. Phones have only one window.
export const currentBrowserWindow = {
  /** Identifies this window. Stays the same after a reload. */
  currentWindowId: () => '',
  /** Calls the listener when another window has changed the stored data. */
  onStorageChange: (_: () => void) => () => {},
  resetWindow(): void {},
}
