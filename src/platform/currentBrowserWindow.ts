// The browser window in which the app runs. The app may also be open in other windows, but never on phones.
export const currentBrowserWindow = {
  /** Identifies this window. Stays the same after a reload. */
  currentWindowId: () => '',
  /** Calls the listener when another window has changed the stored data. */
  onStorageChange: (_: () => void) => () => {},
  resetWindow(): void {},
}
