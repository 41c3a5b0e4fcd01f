// Changes the permissions, model or plan mode of every kind of chat, in every possible way. The phone must show the
// latest value, and send it with the next message.
// By default, only a few combinations run, and only in the browser. With `EVERY=1`, all of them run, also in both phone
// apps.
import { setTimeout as delay } from 'node:timers/promises'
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
  /** Thread id. Undefined if the chat doesn't exist on the computer yet. */
  chat?: string
  /** Returns to the chat from another page. */
  returnToChat: () => Promise<void>
}

interface ChatKind {
  address: string
  chat?: string
  /**
   * Called after opening the address, to get from there to the chat. Returns the chat's id if the address shows another
   * chat.
   */
  enterChat?: (context: TestContext) => Promise<string | undefined>
  /** Sends the message before the last change, and makes it wait. Returns a function that ends the waiting. */
  queueMessage?: (context: TestContext, text: string) => Promise<() => Promise<void>>
  /**
   * Address of the page that shows the model and the permissions, if the composer doesn't. A second page, with
   * "-options" added to this address, also offers the permissions.
   */
  optionsPage?: string
  changeMethods?: readonly string[]
  /** True if only the chat itself shows these options, and no other page. */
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
    changeMethods: ['here', 'in another window', 'before a restart'],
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
  'a chat that continues with another account': {
    ...LAMP_CHAT,
    async enterChat({ phone }) {
      await phone.write('Words that go along')
      for (const name of [/^Model: /, /^Account: /, /^Claude \(work\)/, 'New chat']) await phone.tap(name)
      await phone.sees(/^What should we build/)
      return undefined
    },
    changeMethods: ['here', 'on another page', 'while offline'],
  },
}

interface ChangeMethod {
  /** May return a function that restores the connection. The test calls it after the message is written. */
  choose: (context: TestContext, word: string) => Promise<void | (() => Promise<void>)>
  /** True if the phone learns of the change only after the message is written. */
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
      await delay(500 * timeoutFactor)
      await window.page.close()
    },
  },
  'at the computer': {
    choose: async ({ desktop, chat, option }, word) =>
      void (await chooseAtComputer(desktop, chat!, option, word)),
  },
  'while offline': {
    async choose(context, word) {
      await cutConnection(context.phone, context.desktop)
      await chooseInChat(context, word)
      return () => context.desktop.clearFaults()
    },
  },
  'while reconnecting': {
    async choose(context, word) {
      await context.desktop.stall()
      await context.desktop.dropConnections()
      await chooseInChat(context, word)
      return () => context.desktop.resume()
    },
  },
  'while the lists are loading': {
    async choose(context, word) {
      const { desktop } = context
      for (const tag of ['orchestration.subscribeShell', 'orchestration.getShellSnapshot'])
        await desktop.injectFault(tag, { kind: 'late', ms: 20_000 }, 100)
      await desktop.dropConnections()
      await chooseInChat(context, word)
      return () => desktop.clearFaults()
    },
  },
  'at the computer, while the phone is offline': {
    async choose({ phone, desktop, chat, option }, word) {
      await cutConnection(phone, desktop)
      await chooseAtComputer(desktop, chat!, option, word)
      return () => desktop.clearFaults()
    },
    isUnknownToPhone: true,
  },
  'before a restart': {
    async choose(context, word) {
      await chooseInChat(context, word)
      await context.phone.startAgain()
      await context.returnToChat()
    },
  },
}

/** Adapts an option to a chat that has separate pages for its model and permissions. */
function adaptToSeparatePages(option: ChatOption, { optionsPage, address }: ChatKind): ChatOption {
  if (!optionsPage) return option
  const profile = optionsPage.replace(/\/model$/, '')
  return {
    ...option,
    open: phone => navigateTo(phone, option === modelOption ? profile : optionsPage),
    close: phone => navigateTo(phone, address),
    // The effort follows the name of the model, so compare only the beginning.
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
  const context: TestContext = {
    phone,
    desktop,
    chatKind,
    option: adaptToSeparatePages(option, chatKind),
    chat: chatKind.chat,
    async returnToChat() {
      // A copied chat has a different id than the chat that was copied.
      await navigateTo(
        phone,
        chatKind.chat ? chatKind.address.replace(chatKind.chat, context.chat!) : chatKind.address,
      )
      if (!chatKind.queueMessage || chatKind.chat) return
      await phone.openDrawer()
      await phone.tap(text)
    },
  }
  test.setTimeout(120_000 * timeoutFactor)
  await phone.pair()
  await navigateTo(phone, chatKind.address)
  if (chatKind.enterChat) context.chat = await chatKind.enterChat(context)
  // “At once” is the default, so there is nothing to select. Wait for the composer instead, because the chat has to
  // load before the connection is lost.
  if (older === 'At once') await phone.write('Half a sentence')
  else await chooseOption(phone, context.option, older)
  // A user would need a moment to get to the place of the second change.
  await delay(1000 * timeoutFactor)
  const releaseMessage = await chatKind.queueMessage?.(context, text)
  const reconnect = await method.choose(context, newer)
  const before = method.isUnknownToPhone ? newer : await shownLabel(phone, context.option, newer)
  if (releaseMessage) expect(await desktop.receivedRequests(text), 'has left too early').toEqual([])
  else await phone.say(text)
  await reconnect?.()
  await releaseMessage?.()
  const sentValue = await sentLabel(desktop, option, text)
  const after = await shownLabel(phone, context.option, newer)
  expect({ shown: before, sent: sentValue, 'shown then': after }).toEqual({
    shown: newer,
    sent: newer,
    'shown then': newer,
  })
}

test.use({ actionTimeout: 15_000 * timeoutFactor })

const RESTRICTING_VALUES = new Set(['Ask for approval', 'Plan first'])
const OFFLINE_METHODS = new Set(['while offline', 'while reconnecting'])
/** The phone learns of these changes through its storage. */
const STORAGE_METHODS = new Set(['before a restart', 'in another window'])

/** All combinations, by the name of the test. */
const testCases = new Map<
  string,
  { chatKind: ChatKind; methodName: string; option: ChatOption; changeIndex: number }
>()
for (const [chatName, chatKind] of Object.entries(CHAT_KINDS))
  for (const methodName of chatKind.changeMethods ?? Object.keys(CHANGE_METHODS))
    for (const option of [permissionsOption, modelOption, planOption])
      for (const [changeIndex, [older, newer]] of option.testedChanges.entries()) {
        const hasNoChat = !chatKind.chat && methodName.startsWith('at the computer')
        // No other page shows the plan mode. Some chats have no other page at all.
        const hasNoPage = methodName === 'on another page' && (option === planOption || chatKind.hasOnePage)
        // The chat of a Tarnbot has no plan mode, and only one page that shows its model.
        const isUnsupported =
          chatKind.optionsPage &&
          (option === planOption || (option === modelOption && methodName === 'on another page'))
        // The plan mode of a new chat is stored with its draft, and there is no draft yet.
        const isNotStored =
          option === planOption && !chatKind.chat && !chatKind.queueMessage && STORAGE_METHODS.has(methodName)
        // If the computer can't be reached for several seconds, only changes that restrict the agent are kept. All
        // others are rejected.
        const isRefused = chatKind.chat && OFFLINE_METHODS.has(methodName) && !RESTRICTING_VALUES.has(newer)
        if (!hasNoChat && !hasNoPage && !isUnsupported && !isNotStored && !isRefused)
          testCases.set(`${chatName}, ${methodName}: ${older}, then ${newer}`, {
            chatKind,
            methodName,
            option,
            changeIndex,
          })
      }

/** Combinations in which an old value was once used, so that the agent acted without approval. */
const DEFAULT_CASES = [
  "the home's next chat, on another page: Full access, then Ask for approval",
  'a new chat that waits for the computer, here: Full access, then Ask for approval',
  'a chat, while the lists are loading: Full access, then Ask for approval',
  "a Tarnbot's chat, at the computer: Full access, then Ask for approval",
  "a coordinated project's chat, at the computer: Full access, then Ask for approval",
]

for (const name of process.env.EVERY ? testCases.keys() : DEFAULT_CASES) {
  const { chatKind, methodName, option, changeIndex } = testCases.get(name)!
  const journey = ({ phone, desktop }: { phone: AnyPhone; desktop: DemoDesktop }) =>
    testChange(phone, desktop, chatKind, CHANGE_METHODS[methodName]!, option, changeIndex)
  if (methodName === 'in another window' || !process.env.EVERY) test(name, journey)
  else everywhere(name, journey)
}
