// Asks for the turns before the first one as the reader comes near them.
import { useRef, useState } from 'react'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'

export type OlderMessagesState = 'idle' | 'loading' | 'failed'

export function useLoadOlderMessages(hasOlder: boolean, loadOlder: (() => Promise<void>) | undefined) {
  const [state, setState] = useState<OlderMessagesState>('idle')
  /** Known at once: the reader comes near many times while one page is on its way. */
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
    /** Whoever pulls again after a failure asks again, once a pull. */
    onDragStart() {
      if (latestState.current === 'failed') latestState.current = 'idle'
    },
  }
}
