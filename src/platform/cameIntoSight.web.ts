// In a browser any page may have stood here before, and have led here in whatever way: by a link, back from where it was
// opened, by closing itself. Only what the app itself went on to was asked for.

const LEFT = 'tarn:left'

const now = () => performance.timeOrigin + performance.now()

/** The app stood here until this page took its place: no other page can have begun that. */
const isOwnNext = () =>
  window.opener === null && Number(sessionStorage.getItem(LEFT)) >= performance.timeOrigin

/** For the next page in this window. */
export function noteLeaving(): () => void {
  const leave = () => sessionStorage.setItem(LEFT, String(now()))
  window.addEventListener('pagehide', leave)
  return () => window.removeEventListener('pagehide', leave)
}

export function onCameIntoSight(listener: (since?: number) => void): () => void {
  if (typeof window === 'undefined') return () => {}
  // The page itself heard of fingers before the app was there.
  if (!isOwnNext()) listener((globalThis as { tarnTouchedAt?: number }).tarnTouchedAt)
  const stopNoting = noteLeaving()
  const shown = () => document.visibilityState === 'visible' && listener()
  // One that the browser kept is shown before it is said to be visible.
  const restored = ({ persisted }: PageTransitionEvent) => persisted && listener()
  window.addEventListener('pageshow', restored)
  document.addEventListener('visibilitychange', shown)
  return () => {
    stopNoting()
    window.removeEventListener('pageshow', restored)
    document.removeEventListener('visibilitychange', shown)
  }
}
