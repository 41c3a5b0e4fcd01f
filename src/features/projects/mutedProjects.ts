// The projects whose chats must not ask for attention. Provisional: this phone can't mute one yet.
const NONE: ReadonlySet<string> = new Set()

export function useMutedProjects(): ReadonlySet<string> {
  return NONE
}
