// Decides which links from outside may open a screen. The router would open any address of the app for any
// web page or other app; only pairing links are meant for that.
const PAIR_PATH = '/pair'

/** Null leaves the screens as they are: the link only brought the app to the front. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string | null {
  const fallback = initial ? '/' : null
  try {
    const url = new URL(path, 'tarn://app/')
    // In "tarn://pair?…" the word "pair" stands where other links have their host.
    const targetPath =
      url.protocol === 'tarn:' && url.host && url.host !== 'app' ? `/${url.host}` : url.pathname
    return targetPath === PAIR_PATH ? PAIR_PATH + url.search : fallback
  } catch {
    return fallback
  }
}
