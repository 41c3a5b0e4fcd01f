// How many runs of scheduled tasks ended without the user having looked. Provisional: the phone does not follow
// the computer's tasks yet.
export function useUnseenRuns(): number {
  return 0
}
