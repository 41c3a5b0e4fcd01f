import { meetsEverything, SAYING } from '../testing/meetsEverything'

meetsEverything({
  'a queued message': {
    request: SAYING,
    place: 'the chat',
    async send(play) {
      await play.sayAtComputer('stall')
      await play.clock.advance(1000)
      play.phone.outgoing.queue.enqueue(play.chat, play.text)
    },
    release: play => play.tell('thread.turn.interrupt', { requestedBy: 'user' }),
  },
})
