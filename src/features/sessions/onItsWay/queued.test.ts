/*
 * Describes a message queued behind a stalled turn for `testInterruptions`.
 */
import { START_TURN, testInterruptions } from '../testing/meetsEverything'

testInterruptions({
  'a queued message': {
    request: START_TURN,
    targetChat: 'the chat',
    // The computer's turn comes first, so that the message has something to wait for.
    async send(play) {
      await play.sayAtComputer('stall')
      await play.clock.advance(1000)
      play.phone.outgoing.queue.enqueue(play.chat, play.text)
    },
    release: play => play.sayAtComputer('Go on', { dispatchMode: 'steer' }),
  },
})
