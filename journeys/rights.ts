// What an agent may do without asking, which model it runs on, whether it plans first: how people read and choose each
// on any phone, what somebody does at the computer, and what a message brings there.
import { randomUUID } from 'node:crypto'
import { setTimeout as rest } from 'node:timers/promises'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { goTo } from './addresses'
import type { AnyPhone } from './everywhere'
import type { HostedPhone } from './hostedPhone'
import { patience } from './patience'
import { Phone } from './phone'

type Command = Record<string, unknown>

export interface Choice {
  /** As the phone shows them. */
  words: readonly string[]
  /** What was chosen in the place itself, and what is chosen later. */
  turns: readonly (readonly [older: string, newer: string])[]
  /** Where the composer says it; its own chips unless given. */
  open?: (phone: AnyPhone) => Promise<void>
  close?: (phone: AnyPhone) => Promise<void>
  /** Fails when it doesn't in time. */
  says: (phone: AnyPhone, word: string) => Promise<void>
  /** Once it is open. */
  pick: (phone: AnyPhone, word: string) => Promise<void>
  /** What the computer is told. */
  command: (word: string) => Command
  /** What a command brings. */
  told: (command: Command) => unknown
}

const RUNTIME_MODES: Record<string, string> = {
  'Ask for approval': 'approval-required',
  'Approve for me': 'auto',
  'Full access': 'full-access',
}
const MODELS: Record<string, string> = {
  'Claude Opus 5.5': 'claude-opus-5-5',
  'Claude Sonnet 5.5': 'claude-sonnet-5-5',
  'Claude Fable 5.2': 'claude-fable-5-2',
}
const wordFor = (names: Record<string, string>, value: unknown) =>
  Object.keys(names).find(word => names[word] === value) ?? value

const openMenu = (phone: AnyPhone) => phone.tap('Add photos, files or apps')
const closeMenu = (phone: AnyPhone) => phone.tap('Close')

/** The question before the last one is answered with yes. */
export async function pickAccess(phone: AnyPhone, word: string): Promise<void> {
  await phone.tap(word)
  if (word !== 'Full access') return
  await phone.sees('Unrestricted access to the internet and any file on your computer')
  await phone.tap(word)
}

export const access: Choice = {
  words: Object.keys(RUNTIME_MODES),
  turns: [
    ['Full access', 'Ask for approval'],
    ['Approve for me', 'Full access'],
  ],
  open: openMenu,
  close: closeMenu,
  says: (phone, word) => phone.sees(`Permissions: ${word}`),
  async pick(phone, word) {
    await phone.tap(/^Permissions: /)
    await pickAccess(phone, word)
  },
  command: word => ({ type: 'thread.runtime-mode.set', runtimeMode: RUNTIME_MODES[word] }),
  told: ({ runtimeMode }) => wordFor(RUNTIME_MODES, runtimeMode),
}

export const model: Choice = {
  words: Object.keys(MODELS),
  turns: [['Claude Sonnet 5.5', 'Claude Fable 5.2']],
  // The chip is out of reach until somebody writes.
  open: phone => phone.write('Half a sentence'),
  says: (phone, word) => phone.sees(new RegExp(`^Model: ${word}`)),
  async pick(phone, word) {
    await phone.tap(/^Model: /)
    await phone.tap(word)
  },
  command: word => ({
    type: 'thread.meta.update',
    modelSelection: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: MODELS[word] },
  }),
  told: ({ modelSelection }) => wordFor(MODELS, (modelSelection as Command | undefined)?.model),
}

const PLANS: Record<string, string> = { 'Plan first': 'plan', 'At once': 'default' }

export const plan: Choice = {
  words: Object.keys(PLANS),
  turns: [
    ['Plan first', 'At once'],
    ['At once', 'Plan first'],
  ],
  says: (phone, word) =>
    word === 'Plan first' ? phone.sees('Remove Plan first') : phone.seesNoMore('Remove Plan first'),
  async pick(phone, word) {
    if (word === 'At once') return phone.tap('Remove Plan first')
    await openMenu(phone)
    await phone.tap('Plan first')
    await closeMenu(phone)
  },
  command: word => ({
    type: 'thread.interaction-mode.set',
    interactionMode: PLANS[word],
  }),
  told: ({ interactionMode }) => wordFor(PLANS, interactionMode),
}

export async function choose(phone: AnyPhone, what: Choice, word: string): Promise<void> {
  await what.open?.(phone)
  await what.pick(phone, word)
}

/** What the phone says; null when it says nothing. What is wanted may still be on its way there. */
export async function shown(phone: AnyPhone, what: Choice, wanted: string): Promise<string | null> {
  await what.open?.(phone)
  const look = (word: string) => what.says(phone, word).then(() => word)
  const word = await look(wanted).catch(() => Promise.any(what.words.map(look)).catch(() => null))
  await what.close?.(phone)
  return word
}

/** What somebody chooses at the computer. */
export const chooseThere = (desktop: DemoDesktop, threadId: string, what: Choice, word: string) =>
  desktop.ask('orchestration.dispatchCommand', {
    ...what.command(word),
    threadId,
    commandId: randomUUID(),
    createdAt: new Date().toISOString(),
  })

/** What the turn of this message begins with. */
export async function sent(desktop: DemoDesktop, what: Choice, text: string): Promise<unknown> {
  await desktop.untilReceived(text)
  const commands = await desktop.received(text)
  return what.told(commands.at(-1)?.payload ?? {})
}

/** Keeps a finger on it. */
export const hold = (phone: AnyPhone, words: string): Promise<void> =>
  phone instanceof Phone
    ? phone.page.getByText(words, { exact: true }).last().click({ delay: 700 })
    : (phone as HostedPhone).app.hold(words)

/** What new chats start with, chosen while the home stays open behind another tab. */
export async function chooseInSettings(phone: AnyPhone, what: Choice, word: string): Promise<void> {
  const rows = what === model ? ['Model', /^Claude/] : ['Before Tarn acts']
  // On a phone, the keyboard lies over the tabs once somebody has written.
  if (what === model && !(phone instanceof Phone)) await phone.open('/settings')
  else for (const name of ['More', 'Settings']) await phone.tap(name)
  if (phone instanceof Phone) for (const row of ['Advanced', ...rows]) await phone.tap(row)
  else await phone.open(what === model ? '/settings/models?harness=claude' : '/settings/permissions')
  await phone.tap(word)
  const pages = phone instanceof Phone ? rows.length + 1 : 1
  for (let page = 0; page < pages; page++) await phone.tap('Back')
  await phone.tap('Chat')
}

/** As the app goes itself: what it has in mind stays there. */
export async function go(phone: AnyPhone, address: string): Promise<void> {
  if (phone instanceof Phone) return goTo(phone.page, address)
  await phone.open(address)
  // The page that is left still answers for a moment.
  await rest(500 * patience)
}

/** Nothing comes through until `behave`, but a browser's page can be loaded. */
export async function enterTunnel(phone: AnyPhone, desktop: DemoDesktop): Promise<void> {
  await desktop.misbehave('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
  await desktop.dropEveryLink()
  await phone.sees(/^(Reconnecting|Can't reach your computer)/)
}
