// Detects that Tarn was updated on the computer while this page was open. The page may then request code that no longer
// exists there.

/** Matches the scripts of the app. Their names contain a hash of their content. */
const APP_SCRIPT = /\/_expo\/static\/js\/[^"]+/g

/** Whether the computer now serves another version of the app. False if the computer can't be reached. */
export async function isNewerAppAvailable(): Promise<boolean> {
  const page = await fetch('/', { cache: 'no-store' })
    .then(response => response.text())
    .catch(() => '')
  const openScripts = new Set([...document.scripts].map(script => script.getAttribute('src')))
  // Some scripts are the same in both versions.
  return (page.match(APP_SCRIPT) ?? []).some(src => !openScripts.has(src))
}

export const reloadApp = (): void => window.location.reload()
