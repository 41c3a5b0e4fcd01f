// Only browsers need these styles. On phones, there is no web page around the app.
export function GlobalBrowserStyles() {
  return null
}
