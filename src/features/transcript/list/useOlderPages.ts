// Asks for the turns before the first one as the reader comes near them.
import { useRef, useState } from 'react'
import { useWhenBack } from '@/features/connection/useWhenBack'

export type OlderPages = 'idle' | 'loading' | 'failed'

export function useOlderPages(hasOlder: boolean, loadOlder: (() => Promise<void>) | undefined) {
  const [state, setState] = useState<OlderPages>('idle')
  /** Known at once: the reader comes near many times while one page is on its way. */
  const now = useRef<OlderPages>('idle')
  const become = (next: OlderPages) => {
    now.current = next
    setState(next)
  }
  const load = async () => {
    if (!loadOlder || now.current === 'loading') return
    become('loading')
    try {
      await loadOlder()
      become('idle')
    } catch {
      become('failed')
    }
  }
  useWhenBack(state === 'failed', load)
  return {
    state: hasOlder ? state : 'idle',
    load,
    nearStart() {
      if (hasOlder && now.current === 'idle') void load()
    },
    /** Whoever pulls again after a failure asks again, once a pull. */
    pulled() {
      if (now.current === 'failed') now.current = 'idle'
    },
  }
}
