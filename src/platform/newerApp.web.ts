// A page that was opened before the computer's Tarn was updated asks for code that is no longer there.

/** Whether the computer answers with another app than this page began with. One that is away answers nothing. */
export async function isNewerAppAvailable(): Promise<boolean> {
  const scripts = [...document.scripts].flatMap(script => script.getAttribute('src') ?? [])
  const page = await fetch('/', { cache: 'no-store' }).then(
    answer => (answer.ok ? answer.text() : ''),
    () => '',
  )
  return page.includes('<script') && scripts.length > 0 && !scripts.some(src => page.includes(src))
}

/** At the same address. */
export const reloadApp = (): void => window.location.reload()
