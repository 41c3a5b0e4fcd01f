import type { AnyPhone } from './everywhere'
import { test } from './phone'

const name = 'a question in a room that was left stands on the home, one tap away'

async function journey({ phone }: { phone: AnyPhone }): Promise<void> {
  await phone.pair()
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('@Moth several questions')
  await phone.sees('Which colour should the lamp have?')
  await phone.open('/tarnbots')
  await phone.sees('The night watch, Needs you')
  await phone.tap('Chat')
  await phone.tap(/^Show \d+ more$/)
  await phone.tap('The night watch, Needs you')
  await phone.sees('Which colour should the lamp have?')
}

// Phones: right after a room opens, its field sometimes takes no text there. Not understood yet.
test(name, ({ phone }) => journey({ phone }))
