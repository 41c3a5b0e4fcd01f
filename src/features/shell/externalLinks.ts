// Decides which external links may open a screen. Without this check, any web page or app could open any screen of this
// app. Only pairing links are allowed.
const PAIR_PATH = '/pair'

/** Returns the path to open for a link. If null, the link only brings the app to the front. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string | null {
  const fallback = initial ? '/' : null
  try {
    const url = new URL(path, 'tarn://app/')
    // In "tarn://pair?…", the URL parser takes "pair" for the host.
    const targetPath =
      url.protocol === 'tarn:' && url.host && url.host !== 'app' ? `/${url.host}` : url.pathname
    return targetPath === PAIR_PATH ? PAIR_PATH + url.search : fallback
  } catch {
    return fallback
  }
}
