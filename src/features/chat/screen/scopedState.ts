// State that belongs to one chat on a screen that shows many. Another chat starts from the beginning at once, and
// a change that arrives late for a chat that is no longer shown is dropped.
import { useCallback, useState } from 'react'

export function useScopedState<State>(scope: string, initial: State): [State, (next: State) => void] {
  const [held, setHeld] = useState({ scope, state: initial })
  const current = held.scope === scope ? held : { scope, state: initial }
  if (current !== held) setHeld(current)
  const set = useCallback(
    (state: State) => setHeld(now => (now.scope === scope && now.state !== state ? { scope, state } : now)),
    [scope],
  )
  return [current.state, set]
}
