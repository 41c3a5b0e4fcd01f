// A chat whose older turns are still on the computer.
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { createListeners } from '@/ui/listeners'

export const userTurn = (id: string): Turn => ({
  id,
  items: [{ type: 'user', id: `${id}:m`, text: id, at: 0 }],
  copyText: '',
})

/** Starts with the last turn. Each call of `loadOlder` adds another one. */
export function createPagedChat(chat: readonly Turn[]) {
  const listeners = createListeners()
  const loadOlder = async () => {
    snapshot = createSnapshot(snapshot.turns.length + 1)
    listeners.notify()
  }
  const createSnapshot = (count: number) => ({
    turns: chat.slice(-count),
    hasOlder: count < chat.length,
    loadOlder,
  })
  let snapshot = createSnapshot(1)
  return { subscribe: listeners.subscribe, turns: () => snapshot }
}
