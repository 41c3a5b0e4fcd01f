/*
 * Raises a question in a group room, leaves the room, and returns to the question through the list
 * on the home. `everywhere` gets the journey together with its name, so the steps use only what
 * `AnyPhone` offers.
 */
import { type AnyPhone, everywhere } from './everywhere'

const name = 'a question in a room that was left stands on the home, one tap away'

async function journey({ phone }: { phone: AnyPhone }): Promise<void> {
  await phone.pair()
  await phone.open('/tarnbot-room/room-watch')
  await phone.sees('2 Tarnbots')
  await phone.say('@Moth several questions')
  await phone.sees('Which colour should the lamp have?')
  await phone.open('/tarnbots')
  await phone.sees('The night watch, Needs you')
  await phone.tap('Chat')
  await phone.tap(/^Show \d+ more$/)
  await phone.tap('The night watch, Needs you')
  await phone.sees('Which colour should the lamp have?')
}

everywhere(name, journey)
