import { meetsEverything, NEW_CHAT, SAYING } from '../testing/meetsEverything'

meetsEverything({
  'a new chat': { ...NEW_CHAT, request: SAYING, send: play => play.begin() },
  'a new chat that is being made': {
    ...NEW_CHAT,
    request: 'thread.create',
    send: play => play.begin(),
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
