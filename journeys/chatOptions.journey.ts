// Each place in which an agent works, and each way to say with what: the newest word is what is shown and what is sent.
// Each run plays some of them in the browser. EVERY=1 plays all, also in both phone apps.
import { setTimeout as rest } from 'node:timers/promises'
import type { DemoDesktop } from '@tarn/demo-desktop'
import {
  type ChatOption,
  chooseAtComputer,
  chooseInSettings,
  chooseOption,
  cutConnection,
  longPress,
  modelOption,
  navigateTo,
  permissionsOption,
  pickPermissions,
  planOption,
  sentLabel,
  shownLabel,
} from './chatOptions'
import { type AnyPhone, everywhere, expect } from './everywhere'
import { Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

interface TestContext {
  phone: AnyPhone
  desktop: DemoDesktop
  option: ChatOption
  chatKind: ChatKind
  /** Absent where the computer has none yet. */
  chat?: string
  /** Leads back there. */
  returnToChat: () => Promise<void>
}

interface ChatKind {
  address: string
  chat?: string
  /** On the way there from its address; gives the id of the chat if it is another one. */
  enterChat?: (given: TestContext) => Promise<string | undefined>
  /** The message is written before the last choice, and waits. What it gives lets it go. */
  queueMessage?: (given: TestContext, text: string) => Promise<() => Promise<void>>
  /** The composer says nothing of the access; this page does, and one behind it. */
  optionsPage?: string
  changeMethods?: readonly string[]
  /** No other page shows what it runs with. */
  hasOnePage?: true
}

const LAMP_CHAT = { address: '/project/project-lighthouse/session/thread-welcome', chat: 'thread-welcome' }

const CHAT_KINDS: Record<string, ChatKind> = {
  "the home's next chat": { address: '/' },
  "a project's next chat": { address: '/?projectId=project-lighthouse' },
  'a chat': LAMP_CHAT,
  'an archived chat': { address: '/project/project-lighthouse/session/thread-old', chat: 'thread-old' },
  'a new chat that waits for the computer': {
    address: '/',
    async queueMessage({ phone, desktop }, text) {
      await cutConnection(phone, desktop)
      await phone.say(text)
      await phone.sees('Cancel this message')
      return () => desktop.clearFaults()
    },
    changeMethods: ['here', 'in another window', 'before the app ends'],
  },
  "a Tarnbot's chat": {
    address: '/tarnbot/tarnbot-ada',
    chat: 'thread-tarnbot-ada',
    optionsPage: '/tarnbot-profile/tarnbot-ada/model',
  },
  "a coordinated project's chat": {
    address: '/hub-chat/hub-season',
    chat: 'thread-hub-season',
    hasOnePage: true,
  },
  'a worker': { address: '/hub-chat/hub-season?threadId=thread-try&title=Worker', chat: 'thread-try' },
  'a message in the queue': {
    ...LAMP_CHAT,
    async queueMessage({ phone, desktop, chat: threadId }, text) {
      await phone.say('Please stall')
      await phone.sees('Stop')
      await phone.say(text)
      await phone.sees(`Send now: ${text}`)
      const stop = { type: 'thread.turn.interrupt', threadId, commandId: 'enough' }
      return async () => void (await desktop.request('orchestration.dispatchCommand', stop))
    },
  },
  'a copied chat': {
    ...LAMP_CHAT,
    async enterChat({ phone, desktop }) {
      await longPress(phone, 'The lamp flickers after sunset. Can you find out why?')
      await phone.tap('Fork chat from here')
      await desktop.untilReceived('thread.fork.create')
      const [copied] = await desktop.receivedRequests('thread.fork.create')
      return copied?.payload.threadId as string
    },
  },
  'a chat that goes on with another account': {
    ...LAMP_CHAT,
    async enterChat({ phone }) {
      await phone.write('Words that go along')
      for (const name of [/^Model: /, /^Account: /, /^Claude \(work\)/, 'New chat']) await phone.tap(name)
      await phone.sees(/^What should we build/)
      return undefined
    },
    changeMethods: ['here', 'on another page', 'in a tunnel'],
  },
}

interface ChangeMethod {
  /** What it gives is done once the message is written. */
  choose: (given: TestContext, word: string) => Promise<void | (() => Promise<void>)>
  /** The phone can't know of it before. */
  isUnknownToPhone?: true
}

const chooseInChat: ChangeMethod['choose'] = ({ phone, option }, word) => chooseOption(phone, option, word)

const CHANGE_METHODS: Record<string, ChangeMethod> = {
  here: { choose: chooseInChat },
  'on another page': {
    async choose({ phone, desktop, option, chatKind, chat, returnToChat }, word) {
      if (!chat) return chooseInSettings(phone, option, word)
      const { projectId } = (await desktop.thread(chat))!
      await navigateTo(
        phone,
        chatKind.optionsPage
          ? `${chatKind.optionsPage}-options`
          : `/models?projectId=${projectId}&sessionId=${chat}`,
      )
      if (chatKind.optionsPage) await pickPermissions(phone, word)
      else await (option === permissionsOption ? permissionsOption.pick(phone, word) : phone.tap(word))
      await returnToChat()
    },
  },
  'in another window': {
    async choose({ phone, desktop, option }, word) {
      const { page } = phone as Phone
      const window = new Phone(await page.context().newPage(), desktop)
      await window.page.goto(page.url())
      await chooseOption(window, option, word)
      await rest(500 * timeoutFactor)
      await window.page.close()
    },
  },
  'at the computer': {
    choose: async ({ desktop, chat, option }, word) =>
      void (await chooseAtComputer(desktop, chat!, option, word)),
  },
  'in a tunnel': {
    async choose(given, word) {
      await cutConnection(given.phone, given.desktop)
      await chooseInChat(given, word)
      return () => given.desktop.clearFaults()
    },
  },
  'while it connects again': {
    async choose(given, word) {
      await given.desktop.stall()
      await given.desktop.dropConnections()
      await chooseInChat(given, word)
      return () => given.desktop.resume()
    },
  },
  'while it still reads': {
    async choose(given, word) {
      const { desktop } = given
      for (const tag of ['orchestration.subscribeShell', 'orchestration.getShellSnapshot'])
        await desktop.injectFault(tag, { kind: 'late', ms: 20_000 }, 100)
      await desktop.dropConnections()
      await chooseInChat(given, word)
      return () => desktop.clearFaults()
    },
  },
  'at the computer, from a tunnel': {
    async choose({ phone, desktop, chat, option }, word) {
      await cutConnection(phone, desktop)
      await chooseAtComputer(desktop, chat!, option, word)
      return () => desktop.clearFaults()
    },
    isUnknownToPhone: true,
  },
  'before the app ends': {
    async choose(given, word) {
      await chooseInChat(given, word)
      await given.phone.startAgain()
      await given.returnToChat()
    },
  },
}

/** The same choice, where pages of its own say it: the model, and what its chat runs with. */
function adaptToSeparatePages(option: ChatOption, { optionsPage, address }: ChatKind): ChatOption {
  if (!optionsPage) return option
  const profile = optionsPage.replace(/\/model$/, '')
  return {
    ...option,
    open: phone => navigateTo(phone, option === modelOption ? profile : optionsPage),
    close: phone => navigateTo(phone, address),
    // Its effort stands behind it.
    expectShown:
      option === modelOption ? (phone, word) => phone.sees(new RegExp(`^${word}`)) : option.expectShown,
    async pick(phone, word) {
      await navigateTo(phone, optionsPage)
      await (option === modelOption ? phone.tap(word) : option.pick(phone, word))
      await navigateTo(phone, address)
    },
  }
}

async function testChange(
  phone: AnyPhone,
  desktop: DemoDesktop,
  chatKind: ChatKind,
  method: ChangeMethod,
  option: ChatOption,
  changeIndex: number,
) {
  const [older, newer] = option.testedChanges[changeIndex]!
  const text = `Words for ${newer}`
  const given: TestContext = {
    phone,
    desktop,
    chatKind,
    option: adaptToSeparatePages(option, chatKind),
    chat: chatKind.chat,
    async returnToChat() {
      // A copied chat isn't the one that it began in.
      await navigateTo(
        phone,
        chatKind.chat ? chatKind.address.replace(chatKind.chat, given.chat!) : chatKind.address,
      )
      if (!chatKind.queueMessage || chatKind.chat) return
      await phone.openDrawer()
      await phone.tap(text)
    },
  }
  test.setTimeout(120_000 * timeoutFactor)
  await phone.pair()
  await navigateTo(phone, chatKind.address)
  if (chatKind.enterChat) given.chat = await chatKind.enterChat(given)
  // Every chat works at once at first. It has to be there before the computer goes.
  if (older === 'At once') await phone.write('Half a sentence')
  else await chooseOption(phone, given.option, older)
  // Whoever chooses again elsewhere has taken a moment to come there.
  await rest(1000 * timeoutFactor)
  const releaseMessage = await chatKind.queueMessage?.(given, text)
  const reconnect = await method.choose(given, newer)
  const before = method.isUnknownToPhone ? newer : await shownLabel(phone, given.option, newer)
  if (releaseMessage) expect(await desktop.receivedRequests(text), 'has left too early').toEqual([])
  else await phone.say(text)
  await reconnect?.()
  await releaseMessage?.()
  const sentValue = await sentLabel(desktop, option, text)
  const after = await shownLabel(phone, given.option, newer)
  expect({ shown: before, sent: sentValue, 'shown then': after }).toEqual({
    shown: newer,
    sent: newer,
    'shown then': newer,
  })
}

test.use({ actionTimeout: 15_000 * timeoutFactor })

const RESTRICTING_VALUES = new Set(['Ask for approval', 'Plan first'])
const OFFLINE_METHODS = new Set(['in a tunnel', 'while it connects again'])
/** Heard of by way of the store. */
const STORAGE_METHODS = new Set(['before the app ends', 'in another window'])

/** What is played, by its name. */
const testCases = new Map<string, { place: ChatKind; how: string; what: ChatOption; turn: number }>()
for (const [where, place] of Object.entries(CHAT_KINDS))
  for (const how of place.changeMethods ?? Object.keys(CHANGE_METHODS))
    for (const what of [permissionsOption, modelOption, planOption])
      for (const [turn, [older, newer]] of what.testedChanges.entries()) {
        const hasNoChat = !place.chat && how.startsWith('at the computer')
        // Nor does any say whether a chat plans first, or how new ones begin.
        const hasNoPage = how === 'on another page' && (what === planOption || place.hasOnePage)
        // A Tarnbot's chat has neither a plan nor a second page for its model.
        const isUnsupported =
          place.optionsPage && (what === planOption || (what === modelOption && how === 'on another page'))
        // Whether a new chat plans is kept with its words, and there are none yet.
        const isNotStored =
          what === planOption && !place.chat && !place.queueMessage && STORAGE_METHODS.has(how)
        // Whatever isn't for less is refused when the computer stays away for some seconds.
        const isRefused = place.chat && OFFLINE_METHODS.has(how) && !RESTRICTING_VALUES.has(newer)
        if (!hasNoChat && !hasNoPage && !isUnsupported && !isNotStored && !isRefused)
          testCases.set(`${where}, ${how}: ${older}, then ${newer}`, { place, how, what, turn })
      }

/** Where an older value once won, and the agent acted unasked. */
const DEFAULT_CASES = [
  "the home's next chat, on another page: Full access, then Ask for approval",
  'a new chat that waits for the computer, here: Full access, then Ask for approval',
  'a chat, while it still reads: Full access, then Ask for approval',
  "a Tarnbot's chat, at the computer: Full access, then Ask for approval",
  "a coordinated project's chat, at the computer: Full access, then Ask for approval",
]

for (const name of process.env.EVERY ? testCases.keys() : DEFAULT_CASES) {
  const { place, how, what, turn } = testCases.get(name)!
  const journey = ({ phone, desktop }: { phone: AnyPhone; desktop: DemoDesktop }) =>
    testChange(phone, desktop, place, CHANGE_METHODS[how]!, what, turn)
  if (how === 'in another window' || !process.env.EVERY) test(name, journey)
  else everywhere(name, journey)
}
