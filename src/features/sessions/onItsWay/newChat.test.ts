/*
 * Describes the same start of a chat twice for `testInterruptions`, once with the request for its
 * first turn and once with `thread.create`.
 */
import { NEW_CHAT, START_TURN, testInterruptions } from '../testing/meetsEverything'

testInterruptions({
  'a new chat': { ...NEW_CHAT, request: START_TURN, send: play => play.startChat() },
  'a new chat that is being made': {
    ...NEW_CHAT,
    request: 'thread.create',
    send: play => play.startChat(),
    only: [
      'away for ten minutes',
      'the app ended',
      'a second window',
      'cancelled',
      'deleted elsewhere',
      'archived elsewhere',
      'paired again',
    ],
  },
})
