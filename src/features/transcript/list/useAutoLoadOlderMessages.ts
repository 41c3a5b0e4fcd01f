// Loads older turns when the reader comes close to the first loaded one.
import { useRef, useState } from 'react'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'

export type OlderMessagesState = 'idle' | 'loading' | 'failed'

export function useAutoLoadOlderMessages(hasOlder: boolean, loadOlder: (() => Promise<void>) | undefined) {
  const [state, setState] = useState<OlderMessagesState>('idle')
  /**
   * The same value as `state`, but updated immediately. This prevents a second request before the component has
   * rendered again.
   */
  const latestState = useRef<OlderMessagesState>('idle')
  const updateState = (next: OlderMessagesState) => {
    latestState.current = next
    setState(next)
  }
  const load = async () => {
    if (!loadOlder || latestState.current === 'loading') return
    updateState('loading')
    try {
      await loadOlder()
      updateState('idle')
    } catch {
      updateState('failed')
    }
  }
  useRetryOnReconnect(state === 'failed', load)
  return {
    state: hasOlder ? state : 'idle',
    load,
    onNearStart() {
      if (hasOlder && latestState.current === 'idle') void load()
    },
    /**
     * After a failure, coming close to the first turn doesn't load older turns again until the reader starts another
     * drag.
     */
    onDragStart() {
      if (latestState.current === 'failed') latestState.current = 'idle'
    },
  }
}
