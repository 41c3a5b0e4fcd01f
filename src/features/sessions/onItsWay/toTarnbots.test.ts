import { roomQueueId } from '@/tarn/outgoing/roomMessages'
import { meetsEverything, SAYING } from '../testing/meetsEverything'
import { ROOM, TARNBOT } from '../testing/onItsWay'

meetsEverything({
  'a message queued in a group': {
    request: 'tarnbotRoom.send',
    place: 'the group',
    async send(play) {
      await play.desktop.ask('tarnbotRoom.send', { requestId: 'first', roomId: ROOM, text: 'stall' })
      await play.clock.advance(1000)
      play.phone.outgoing.queue.enqueue(roomQueueId(ROOM), play.text)
    },
    release: play => play.desktop.ask('tarnbotRoom.cancel', { roomId: ROOM }),
  },
  'a message to a Tarnbot': {
    request: SAYING,
    place: 'the Tarnbot',
    send: play => play.say(`tarnbot:${TARNBOT}`),
  },
})
