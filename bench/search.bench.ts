// A chat that is searched while its agent writes: a word must cost little beside the search itself.
import { findInChatMatches } from '@/features/chat/search/findInChat'
import type { Turn } from '@/tarn/conversation/types'
import { compare } from './measure'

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
let letters = 0
let written = REPLY.repeat(12)
compare(
  'a word more in a searched chat of 1,000 turns, against a letter more in the query',
  () => findInChatMatches(earlier, queries[letters++ % 2] ?? ''),
  () => {
    written += ' word'
    findInChatMatches([...earlier, turn(1000, written, true)], 'fog horn')
  },
  { atMost: 0.5 },
)
