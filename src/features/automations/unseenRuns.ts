// How many runs of scheduled tasks ended without the user having looked.
import { useFollowedPart } from '@/features/connection/useFollowed'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { unreadRunCount } from '@/tarn/live/tasks'
import { oncePer } from '@/tarn/once'

const countOf = oncePer(unreadRunCount)

/** The home shows it: neither its first frame nor a chat that is opened then waits for a computer's whole past. */
export function useUnseenRuns(): number {
  const painted = usePostFirstPaint()
  return useFollowedPart(painted ? 'tasks' : null, state => (state ? countOf(state) : 0), true)
}
