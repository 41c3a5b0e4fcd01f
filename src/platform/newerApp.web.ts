// Detects that Tarn was updated on the computer while this page was open. The page may then request code that no longer
// exists there.

/** Whether the computer now serves another version of the app. False if the computer can't be reached. */
export async function isNewerAppAvailable(): Promise<boolean> {
  const scripts = [...document.scripts].flatMap(script => script.getAttribute('src') ?? [])
  const page = await fetch('/', { cache: 'no-store' }).then(
    response => (response.ok ? response.text() : ''),
    () => '',
  )
  return page.includes('<script') && scripts.length > 0 && !scripts.some(src => page.includes(src))
}

export const reloadApp = (): void => window.location.reload()
