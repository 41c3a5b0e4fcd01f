import { meetsEverything, SAYING } from '../testing/meetsEverything'
import { papers } from '../testing/onItsWay'

meetsEverything({
  'a message': { request: SAYING, place: 'the chat', send: play => play.say(play.chat) },
  'a message with a file': {
    request: SAYING,
    place: 'the chat',
    send: play => play.say(play.chat, { attachments: [papers] }),
    only: ['the app ended', 'a second window', 'cancelled', 'refused', 'deleted elsewhere', 'paired again'],
  },
  'a word into the running turn': {
    request: SAYING,
    place: 'the chat',
    send: play => play.say(play.chat, { steer: true }),
    only: ['away for ten minutes', 'the app ended', 'cancelled', 'replaced elsewhere'],
  },
})
