// Measures the whole path of a streamed word, from the link to the turns that the screen displays. This must not take
// longer in a long chat than in a short one, even if the reader has scrolled all the way up.

import {
  applyFramesToConversation,
  type ConversationUpdateServices,
} from '@/features/sessions/applyFramesToConversation'
import { ConversationStore } from '@/features/sessions/conversationStore'
import { Watch } from '@/tarn/adapter/conversationWatch'
import { ConversationBuilder } from '@/tarn/conversation/buildConversation'
import { TarnLive } from '@/tarn/live/liveDesktopState'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { sampleActivity, sampleMessage, sampleThread } from '@/tarn/testing/sampleThreads'
import { compareSpeed } from './compareSpeed'

const CHAT_ID = 'chat'
const START = Date.UTC(2026, 0, 5, 9)
const REPLY =
  'I changed the greeting in `src/greet.ts` and ran the tests.\n\n- It now says hello\n- So does the other\n\n'

/**
 * Spaces the turns one minute apart: the question at second 0, eight tool calls at seconds 1 to 8,
 * the reply at second 30. Call 3 of turn 2 is thus dated 09:02:04. The last turn stays running and
 * its reply streaming, so that words can still be added.
 */
function createChat(turns: number): Thread {
  const timeAt = (turn: number, second: number) =>
    new Date(START + turn * 60_000 + second * 1000).toISOString()
  const numbers = Array.from({ length: turns }, (_, turn) => turn)
  const latestTurn = { turnId: `turn-${turns - 1}`, state: 'running', requestedAt: timeAt(turns - 1, 0) }
  return sampleThread({
    id: CHAT_ID,
    latestTurn,
    session: { status: 'running', activeTurnId: latestTurn.turnId },
    messages: numbers.flatMap(turn => [
      sampleMessage({ id: `q${turn}`, role: 'user', turnId: `turn-${turn}`, createdAt: timeAt(turn, 0) }),
      sampleMessage({
        id: `a${turn}`,
        turnId: `turn-${turn}`,
        text: REPLY.repeat(3),
        createdAt: timeAt(turn, 30),
        streaming: turn === turns - 1,
      }),
    ]),
    activities: numbers.flatMap(turn =>
      Array.from({ length: 8 }, (_, call) =>
        sampleActivity({
          id: `c${turn}-${call}`,
          kind: 'tool.completed',
          turnId: `turn-${turn}`,
          createdAt: timeAt(turn, 1 + call),
          payload: { itemType: 'command_execution', data: { toolCallId: `c${turn}-${call}`, command: 'ls' } },
        }),
      ),
    ),
  })
}

/** Opens a chat with this many turns. Returns a function that adds one word to the last reply. */
function openChat(turns: number, window: { tail?: number }): () => void {
  let now = START
  // Let enough time pass between two words. `Watch` would otherwise combine several of them into one update.
  const clock = { now: () => now, after: () => () => {}, every: () => () => {} }
  // Does nothing until `stream` replaces it with the callback of the thread's subscription. The
  // snapshot below would be lost if nothing had subscribed by then.
  let receive = (_items: readonly unknown[]) => {}
  const link = {
    isComputerUnresponsive: false,
    retryPausedStreams() {},
    // Never settles, so no answer to a request can disturb the measurement.
    request: () => new Promise<unknown>(() => {}),
    stream(tag: string, _payload: unknown, onValues: (items: readonly unknown[]) => void) {
      if (tag === 'orchestration.subscribeThread') receive = onValues
      return () => {}
    },
  }
  const builder = new ConversationBuilder()
  const live = new TarnLive(link, clock)
  const watch = new Watch(CHAT_ID, window, live, { clock }, (thread, at) => builder.build(thread, at))
  const conversations = new ConversationStore(
    () => null,
    async () => {},
  )
  // Holds just the services needed here. The cast hides the rest from the compiler, so a further
  // service used by `applyFramesToConversation` would be undefined.
  const core = {
    clock,
    conversations,
    syncedChats: new Set([CHAT_ID]),
    startGrace: new Map<string, number>(),
    turnCacheWriter: { cacheTurns() {} },
  } as unknown as ConversationUpdateServices
  // Builds up the whole chat before the function is returned, which leaves just the added word to
  // be timed.
  receive([{ kind: 'snapshot', snapshot: { thread: createChat(turns) } }])
  applyFramesToConversation(core, CHAT_ID, watch.drainPendingFrames())

  // Must name the last reply from `createChat`: `a19` in a chat of 20 turns, `a199` in one of 200.
  const payload = { messageId: `a${turns - 1}`, role: 'assistant', text: ' word', streaming: true }
  const word = [{ kind: 'event', event: { type: 'thread.message-sent', payload } }]
  return () => {
    // Moves the clock before the word arrives, so that `Watch` sees 100 ms between two words.
    now += 100
    receive(word)
    applyFramesToConversation(core, CHAT_ID, watch.drainPendingFrames())
    // The sample reply ends in a blank line, so the first call passes only if its word went
    // through to the store.
    if (!conversations.turns(CHAT_ID).turns.at(-1)?.copyText.endsWith(' word'))
      throw new Error('The word is lost')
  }
}

for (const [name, window] of [
  ['as it opens', { tail: 3 }],
  ['with all turns on screen', {}],
] as const) {
  // Ten times as many turns may cost a third more at most: if a word takes 3 ms in the short chat,
  // 3.99 ms is the limit in the long one.
  compareSpeed(
    `a word in a chat of 200 turns ${name}, to one of 20`,
    openChat(20, window),
    openChat(200, window),
    {
      maxRatio: 1.33,
    },
  )
}
