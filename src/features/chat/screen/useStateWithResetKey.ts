// State that belongs to one chat on a screen that shows many. Another chat starts from the beginning at once, and
// a change that arrives late for a chat that is no longer shown is dropped.
import { useCallback, useState } from 'react'

export function useStateWithResetKey<State>(scope: string, initial: State): [State, (next: State) => void] {
  const [stored, setStored] = useState({ scope, state: initial })
  const current = stored.scope === scope ? stored : { scope, state: initial }
  if (current !== stored) setStored(current)
  const set = useCallback(
    (state: State) => setStored(now => (now.scope === scope && now.state !== state ? { scope, state } : now)),
    [scope],
  )
  return [current.state, set]
}
