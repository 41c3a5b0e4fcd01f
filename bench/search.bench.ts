// While a chat is being searched, its agent may continue to write. Updating the results after a new word may take at
// most half as long as a new search.
import { findInChatMatches } from '@/features/chat/search/chatTextSearch'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { compareSpeed } from './compareSpeed'

const REPLY =
  'The **lamp** comes on at sunset, see `src/lamp.ts`. The fog horn stays silent until noon.\n\n'.repeat(10)

function turn(id: number, text: string, streaming = false): Turn {
  return {
    id: `turn-${id}`,
    copyText: '',
    items: [
      { type: 'user', id: `asked-${id}`, text: 'When does the lamp come on?', at: 0 },
      { type: 'text', id: `reply-${id}`, text, fileScope: {}, ...(streaming && { streaming }) },
    ],
  }
}

const earlier = Array.from({ length: 1000 }, (_, id) => turn(id, REPLY))
const queries = ['fog hor', 'fog horn']
let typedLetters = 0
let lastReply = REPLY.repeat(12)
compareSpeed(
  'a word more in a searched chat of 1,000 turns, against a letter more in the query',
  () => findInChatMatches(earlier, queries[typedLetters++ % 2] ?? ''),
  () => {
    lastReply += ' word'
    findInChatMatches([...earlier, turn(1000, lastReply, true)], 'fog horn')
  },
  { maxRatio: 0.5 },
)
