// State that is reset when a key changes, for example when the screen switches to another chat. Late changes for the
// previous key are ignored.
import { useCallback, useState } from 'react'

/** Whenever `scope` changes, the state is reset to `initial`. */
export function useStateWithResetKey<State>(scope: string, initial: State): [State, (next: State) => void] {
  const [stored, setStored] = useState({ scope, state: initial })
  const current = stored.scope === scope ? stored : { scope, state: initial }
  if (current !== stored) setStored(current)
  const setState = useCallback(
    (state: State) => setStored(now => (now.scope === scope && now.state !== state ? { scope, state } : now)),
    [scope],
  )
  return [current.state, setState]
}
