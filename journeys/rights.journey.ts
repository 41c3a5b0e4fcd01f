// Each place in which an agent works, and each way to say with what: the newest word is what is shown and what is sent.
// Each run plays some of them in the browser. EVERY=1 plays all, also in both phone apps.
import { setTimeout as rest } from 'node:timers/promises'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { type AnyPhone, everywhere, expect } from './everywhere'
import { patience } from './patience'
import { Phone, test } from './phone'
import {
  access,
  type Choice,
  choose,
  chooseInSettings,
  chooseThere,
  enterTunnel,
  go,
  hold,
  model,
  pickAccess,
  plan,
  sent,
  shown,
} from './rights'

interface Given {
  phone: AnyPhone
  desktop: DemoDesktop
  what: Choice
  place: Place
  /** Absent where the computer has none yet. */
  chat?: string
  /** Leads back there. */
  comeBack: () => Promise<void>
}

interface Place {
  address: string
  chat?: string
  /** On the way there from its address; gives the id of the chat if it is another one. */
  begin?: (given: Given) => Promise<string | undefined>
  /** The message is written before the last choice, and waits. What it gives lets it go. */
  waits?: (given: Given, text: string) => Promise<() => Promise<void>>
  /** The composer says nothing of the access; this page does, and one behind it. */
  page?: string
  ways?: readonly string[]
  /** No other page shows what it runs with. */
  hasOnePage?: true
}

const LAMP = { address: '/project/project-lighthouse/session/thread-welcome', chat: 'thread-welcome' }

const PLACES: Record<string, Place> = {
  "the home's next chat": { address: '/' },
  "a project's next chat": { address: '/?projectId=project-lighthouse' },
  'a chat': LAMP,
  'an archived chat': { address: '/project/project-lighthouse/session/thread-old', chat: 'thread-old' },
  'a new chat that waits for the computer': {
    address: '/',
    async waits({ phone, desktop }, text) {
      await enterTunnel(phone, desktop)
      await phone.say(text)
      await phone.sees('Cancel this message')
      return () => desktop.behave()
    },
    ways: ['here', 'in another window', 'before the app ends'],
  },
  "a Tarnbot's chat": {
    address: '/tarnbot/tarnbot-ada',
    chat: 'thread-tarnbot-ada',
    page: '/tarnbot-profile/tarnbot-ada/model',
  },
  "a coordinated project's chat": {
    address: '/hub-chat/hub-season',
    chat: 'thread-hub-season',
    hasOnePage: true,
  },
  'a worker': { address: '/hub-chat/hub-season?threadId=thread-try&title=Worker', chat: 'thread-try' },
  'a message in the queue': {
    ...LAMP,
    async waits({ phone, desktop, chat: threadId }, text) {
      await phone.say('Please stall')
      await phone.sees('Stop')
      await phone.say(text)
      await phone.sees(`Send now: ${text}`)
      const stop = { type: 'thread.turn.interrupt', threadId, commandId: 'enough' }
      return async () => void (await desktop.ask('orchestration.dispatchCommand', stop))
    },
  },
  'a copied chat': {
    ...LAMP,
    async begin({ phone, desktop }) {
      await hold(phone, 'The lamp flickers after sunset. Can you find out why?')
      await phone.tap('Fork chat from here')
      await desktop.untilReceived('thread.fork.create')
      const [copied] = await desktop.received('thread.fork.create')
      return copied?.payload.threadId as string
    },
  },
  'a chat that goes on with another account': {
    ...LAMP,
    async begin({ phone }) {
      await phone.write('Words that go along')
      for (const name of [/^Model: /, /^Account: /, /^Claude \(work\)/, 'New chat']) await phone.tap(name)
      await phone.sees(/^What should we build/)
      return undefined
    },
    ways: ['here', 'on another page', 'in a tunnel'],
  },
}

interface Way {
  /** What it gives is done once the message is written. */
  choose: (given: Given, word: string) => Promise<void | (() => Promise<void>)>
  /** The phone can't know of it before. */
  isUnheard?: true
}

const here: Way['choose'] = ({ phone, what }, word) => choose(phone, what, word)

const WAYS: Record<string, Way> = {
  here: { choose: here },
  'on another page': {
    async choose({ phone, desktop, what, place, chat, comeBack }, word) {
      if (!chat) return chooseInSettings(phone, what, word)
      const { projectId } = (await desktop.thread(chat))!
      await go(
        phone,
        place.page ? `${place.page}-options` : `/models?projectId=${projectId}&sessionId=${chat}`,
      )
      if (place.page) await pickAccess(phone, word)
      else await (what === access ? access.pick(phone, word) : phone.tap(word))
      await comeBack()
    },
  },
  'in another window': {
    async choose({ phone, desktop, what }, word) {
      const { page } = phone as Phone
      const window = new Phone(await page.context().newPage(), desktop)
      await window.page.goto(page.url())
      await choose(window, what, word)
      await rest(500 * patience)
      await window.page.close()
    },
  },
  'at the computer': {
    choose: async ({ desktop, chat, what }, word) => void (await chooseThere(desktop, chat!, what, word)),
  },
  'in a tunnel': {
    async choose(given, word) {
      await enterTunnel(given.phone, given.desktop)
      await here(given, word)
      return () => given.desktop.behave()
    },
  },
  'while it connects again': {
    async choose(given, word) {
      await given.desktop.stall()
      await given.desktop.dropEveryLink()
      await here(given, word)
      return () => given.desktop.resume()
    },
  },
  'while it still reads': {
    async choose(given, word) {
      const { desktop } = given
      for (const tag of ['orchestration.subscribeShell', 'orchestration.getShellSnapshot'])
        await desktop.misbehave(tag, { kind: 'late', ms: 20_000 }, 100)
      await desktop.dropEveryLink()
      await here(given, word)
      return () => desktop.behave()
    },
  },
  'at the computer, from a tunnel': {
    async choose({ phone, desktop, chat, what }, word) {
      await enterTunnel(phone, desktop)
      await chooseThere(desktop, chat!, what, word)
      return () => desktop.behave()
    },
    isUnheard: true,
  },
  'before the app ends': {
    async choose(given, word) {
      await here(given, word)
      await given.phone.startAgain()
      await given.comeBack()
    },
  },
}

/** The same choice, where pages of its own say it: the model, and what its chat runs with. */
function onPage(what: Choice, { page, address }: Place): Choice {
  if (!page) return what
  const profile = page.replace(/\/model$/, '')
  return {
    ...what,
    open: phone => go(phone, what === model ? profile : page),
    close: phone => go(phone, address),
    // Its effort stands behind it.
    says: what === model ? (phone, word) => phone.sees(new RegExp(`^${word}`)) : what.says,
    async pick(phone, word) {
      await go(phone, page)
      await (what === model ? phone.tap(word) : what.pick(phone, word))
      await go(phone, address)
    },
  }
}

async function play(
  phone: AnyPhone,
  desktop: DemoDesktop,
  place: Place,
  way: Way,
  what: Choice,
  turn: number,
) {
  const [older, newer] = what.turns[turn]!
  const text = `Words for ${newer}`
  const given: Given = {
    phone,
    desktop,
    place,
    what: onPage(what, place),
    chat: place.chat,
    async comeBack() {
      // A copied chat isn't the one that it began in.
      await go(phone, place.chat ? place.address.replace(place.chat, given.chat!) : place.address)
      if (!place.waits || place.chat) return
      await phone.openDrawer()
      await phone.tap(text)
    },
  }
  test.setTimeout(120_000 * patience)
  await phone.pair()
  await go(phone, place.address)
  if (place.begin) given.chat = await place.begin(given)
  // Every chat works at once at first. It has to be there before the computer goes.
  if (older === 'At once') await phone.write('Half a sentence')
  else await choose(phone, given.what, older)
  // Whoever chooses again elsewhere has taken a moment to come there.
  await rest(1000 * patience)
  const letGo = await place.waits?.(given, text)
  const end = await way.choose(given, newer)
  const before = way.isUnheard ? newer : await shown(phone, given.what, newer)
  if (letGo) expect(await desktop.received(text), 'has left too early').toEqual([])
  else await phone.say(text)
  await end?.()
  await letGo?.()
  const began = await sent(desktop, what, text)
  const after = await shown(phone, given.what, newer)
  expect({ shown: before, sent: began, 'shown then': after }).toEqual({
    shown: newer,
    sent: newer,
    'shown then': newer,
  })
}

test.use({ actionTimeout: 15_000 * patience })

const FOR_LESS = new Set(['Ask for approval', 'Plan first'])
const AWAY = new Set(['in a tunnel', 'while it connects again'])
/** Heard of by way of the store. */
const KEPT = new Set(['before the app ends', 'in another window'])

/** What is played, by its name. */
const cells = new Map<string, { place: Place; how: string; what: Choice; turn: number }>()
for (const [where, place] of Object.entries(PLACES))
  for (const how of place.ways ?? Object.keys(WAYS))
    for (const what of [access, model, plan])
      for (const [turn, [older, newer]] of what.turns.entries()) {
        const hasNoChat = !place.chat && how.startsWith('at the computer')
        // Nor does any say whether a chat plans first, or how new ones begin.
        const hasNoPage = how === 'on another page' && (what === plan || place.hasOnePage)
        // A Tarnbot's chat has neither a plan nor a second page for its model.
        const isNone = place.page && (what === plan || (what === model && how === 'on another page'))
        // Whether a new chat plans is kept with its words, and there are none yet.
        const isForgotten = what === plan && !place.chat && !place.waits && KEPT.has(how)
        // Whatever isn't for less is refused when the computer stays away for some seconds.
        const isRefused = place.chat && AWAY.has(how) && !FOR_LESS.has(newer)
        if (!hasNoChat && !hasNoPage && !isNone && !isForgotten && !isRefused)
          cells.set(`${where}, ${how}: ${older}, then ${newer}`, { place, how, what, turn })
      }

/** Where an older value once won, and the agent acted unasked. */
const USUAL = [
  "the home's next chat, on another page: Full access, then Ask for approval",
  'a new chat that waits for the computer, here: Full access, then Ask for approval',
  'a chat, while it still reads: Full access, then Ask for approval',
  "a Tarnbot's chat, at the computer: Full access, then Ask for approval",
  "a coordinated project's chat, at the computer: Full access, then Ask for approval",
]

for (const name of process.env.EVERY ? cells.keys() : USUAL) {
  const { place, how, what, turn } = cells.get(name)!
  const journey = ({ phone, desktop }: { phone: AnyPhone; desktop: DemoDesktop }) =>
    play(phone, desktop, place, WAYS[how]!, what, turn)
  if (how === 'in another window' || !process.env.EVERY) test(name, journey)
  else everywhere(name, journey)
}
