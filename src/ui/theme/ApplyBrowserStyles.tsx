// Only a browser's page has more to it than the app draws.
export function ApplyBrowserStyles() {
  return null
}
