// From a word that comes over the link to the turns that the screen reads: it must cost the same in a long chat as
// in a short one, also when the reader has scrolled all the way up.
import { Conversations } from '@/features/sessions/conversations'
import { type FoldingCore, foldFrames } from '@/features/sessions/foldFrames'
import { Watch } from '@/tarn/adapter/watch'
import { ConversationBuilder } from '@/tarn/conversation/buildConversation'
import type { Thread } from '@/tarn/live/records'
import { TarnLive } from '@/tarn/live/tarnLive'
import { sampleActivity, sampleMessage, sampleThread } from '@/tarn/testing/sampleThreads'
import { compare } from './measure'

const ID = 'chat'
const START = Date.UTC(2026, 0, 5, 9)
const REPLY =
  'I changed the greeting in `src/greet.ts` and ran the tests.\n\n- It now says hello\n- So does the other\n\n'

function chatOf(turns: number): Thread {
  const at = (turn: number, second: number) => new Date(START + turn * 60_000 + second * 1000).toISOString()
  const numbers = Array.from({ length: turns }, (_, turn) => turn)
  const latestTurn = { turnId: `turn-${turns - 1}`, state: 'running', requestedAt: at(turns - 1, 0) }
  return sampleThread({
    id: ID,
    latestTurn,
    session: { status: 'running', activeTurnId: latestTurn.turnId },
    messages: numbers.flatMap(turn => [
      sampleMessage({ id: `q${turn}`, role: 'user', turnId: `turn-${turn}`, createdAt: at(turn, 0) }),
      sampleMessage({
        id: `a${turn}`,
        turnId: `turn-${turn}`,
        text: REPLY.repeat(3),
        createdAt: at(turn, 30),
        streaming: turn === turns - 1,
      }),
    ]),
    activities: numbers.flatMap(turn =>
      Array.from({ length: 8 }, (_, call) =>
        sampleActivity({
          id: `c${turn}-${call}`,
          kind: 'tool.completed',
          turnId: `turn-${turn}`,
          createdAt: at(turn, 1 + call),
          payload: { itemType: 'command_execution', data: { toolCallId: `c${turn}-${call}`, command: 'ls' } },
        }),
      ),
    ),
  })
}

/** The chat on screen, with so many turns; the result hands it one more word. */
function openChat(turns: number, window: { tail?: number }): () => void {
  let now = START
  // Every word comes after a breath of its own, so that each is looked at.
  const clock = { now: () => now, after: () => () => {}, every: () => () => {} }
  let receive = (_items: readonly unknown[]) => {}
  const link = {
    isSilent: false,
    request: () => new Promise<unknown>(() => {}),
    stream(tag: string, _payload: unknown, onValues: (items: readonly unknown[]) => void) {
      if (tag === 'orchestration.subscribeThread') receive = onValues
      return () => {}
    },
  }
  const builder = new ConversationBuilder()
  const live = new TarnLive(link, clock)
  const watch = new Watch(ID, window, live, clock, (thread, at) => builder.build(thread, at))
  const conversations = new Conversations(
    () => null,
    async () => {},
  )
  const core = {
    clock,
    conversations,
    current: new Set([ID]),
    startGrace: new Map<string, number>(),
    keeping: { remember() {} },
  } as unknown as FoldingCore
  receive([{ kind: 'snapshot', snapshot: { thread: chatOf(turns) } }])
  foldFrames(core, ID, watch.take())

  const payload = { messageId: `a${turns - 1}`, role: 'assistant', text: ' word', streaming: true }
  const word = [{ kind: 'event', event: { type: 'thread.message-sent', payload } }]
  return () => {
    now += 100
    receive(word)
    foldFrames(core, ID, watch.take())
    if (!conversations.turns(ID).turns.at(-1)?.copyText.endsWith(' word')) throw new Error('The word is lost')
  }
}

for (const [name, window] of [
  ['as it opens', { tail: 3 }],
  ['with all turns on screen', {}],
] as const) {
  compare(
    `a word in a chat of 200 turns ${name}, to one of 20`,
    openChat(20, window),
    openChat(200, window),
    {
      atMost: 1.33,
    },
  )
}
