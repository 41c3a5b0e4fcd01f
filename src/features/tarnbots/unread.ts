// Whether something new waits in the drawer. The phone does not list Tarnbots yet, so nothing does.
export function useAnyUnreadTarnbot(): boolean {
  return false
}
