/*
 * Describes two messages for `testInterruptions`: one queued in a group behind a stalled message,
 * the other sent directly to a Tarnbot.
 */
import { roomQueueId } from '@/tarn/outgoing/roomMessages'
import { ROOM, TARNBOT } from '../testing/deliveryScenario'
import { START_TURN, testInterruptions } from '../testing/meetsEverything'

testInterruptions({
  'a message queued in a group': {
    request: 'tarnbotRoom.send',
    targetChat: 'the group',
    // The queue takes the id from `roomQueueId`, while requests to the computer take `ROOM`
    // itself.
    async send(play) {
      await play.desktop.request('tarnbotRoom.send', { requestId: 'first', roomId: ROOM, text: 'stall' })
      await play.clock.advance(1000)
      play.phone.outgoing.queue.enqueue(roomQueueId(ROOM), play.text)
    },
    release: play => play.desktop.request('tarnbotRoom.cancel', { roomId: ROOM }),
  },
  'a message to a Tarnbot': {
    request: START_TURN,
    targetChat: 'the Tarnbot',
    send: play => play.sendMessage(`tarnbot:${TARNBOT}`),
  },
})
