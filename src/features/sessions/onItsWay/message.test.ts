/*
 * Describes three messages to an existing chat for `testInterruptions`: plain text, text with a
 * file, and one that steers the running turn. All name the same request, and the last two name
 * their interruptions under `only`.
 */
import { papers } from '../testing/deliveryScenario'
import { START_TURN, testInterruptions } from '../testing/meetsEverything'

testInterruptions({
  'a message': { request: START_TURN, targetChat: 'the chat', send: play => play.sendMessage(play.chat) },
  'a message with a file': {
    request: START_TURN,
    targetChat: 'the chat',
    send: play => play.sendMessage(play.chat, { attachments: [papers] }),
    only: [
      'the app ended',
      'a second window',
      'cancelled',
      'refused',
      'deleted elsewhere',
      'replaced and archived elsewhere',
      'paired again',
    ],
  },
  'a word into the running turn': {
    request: START_TURN,
    targetChat: 'the chat',
    send: play => play.sendMessage(play.chat, { steer: true }),
    only: ['away for ten minutes', 'the app ended', 'cancelled', 'replaced elsewhere'],
  },
})
