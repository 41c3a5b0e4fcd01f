// The options of a chat: permissions, model and plan mode. Reads and changes them on any phone, changes them at the
// computer, and reads which value a message was sent with.
import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { navigateWithoutReload } from './appPaths'
import type { AnyPhone } from './everywhere'
import type { HostedPhone } from './hostedPhone'
import { Phone } from './phone'
import { timeoutFactor } from './timeoutFactor'

type Command = Record<string, unknown>

export interface ChatOption {
  /** Labels of all values, as the phone shows them. */
  labels: readonly string[]
  /** Pairs of values for the tests: the first one is selected in the chat itself, the second one later. */
  testedChanges: readonly (readonly [older: string, newer: string])[]
  /** Opens the place in the composer that shows the value. Not set if the composer always shows it. */
  open?: (phone: AnyPhone) => Promise<void>
  close?: (phone: AnyPhone) => Promise<void>
  /** Waits until the phone shows this value. Throws an error if that takes too long. */
  expectShown: (phone: AnyPhone, label: string) => Promise<void>
  /** Selects a value. Call `open` first. */
  pick: (phone: AnyPhone, label: string) => Promise<void>
  /** The command that sets this value at the computer. */
  createCommand: (label: string) => Command
  /** Returns the value in a command that the phone has sent. */
  labelFrom: (command: Command) => unknown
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
const labelOf = (valuesByLabel: Record<string, string>, value: unknown) =>
  Object.keys(valuesByLabel).find(label => valuesByLabel[label] === value) ?? value

const openMenu = (phone: AnyPhone) => phone.tap('Add photos, files or apps')
const closeMenu = (phone: AnyPhone) => phone.tap('Close')

/** “Full access” opens a warning, which this function confirms. */
export async function pickPermissions(phone: AnyPhone, label: string): Promise<void> {
  await phone.tap(label)
  if (label !== 'Full access') return
  await phone.sees('Unrestricted access to the internet and any file on your computer')
  await phone.tap(label)
}

export const permissionsOption: ChatOption = {
  labels: Object.keys(RUNTIME_MODES),
  testedChanges: [
    ['Full access', 'Ask for approval'],
    ['Approve for me', 'Full access'],
  ],
  open: openMenu,
  close: closeMenu,
  expectShown: (phone, label) => phone.sees(`Permissions: ${label}`),
  async pick(phone, label) {
    await phone.tap(/^Permissions: /)
    await pickPermissions(phone, label)
  },
  createCommand: label => ({ type: 'thread.runtime-mode.set', runtimeMode: RUNTIME_MODES[label] }),
  labelFrom: ({ runtimeMode }) => labelOf(RUNTIME_MODES, runtimeMode),
}

export const modelOption: ChatOption = {
  labels: Object.keys(MODELS),
  testedChanges: [['Claude Sonnet 5.5', 'Claude Fable 5.2']],
  // The model button appears only after the user has started to write.
  open: phone => phone.write('Half a sentence'),
  expectShown: (phone, label) => phone.sees(new RegExp(`^Model: ${label}`)),
  async pick(phone, label) {
    await phone.tap(/^Model: /)
    await phone.tap(label)
  },
  createCommand: label => ({
    type: 'thread.meta.update',
    modelSelection: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: MODELS[label] },
  }),
  labelFrom: ({ modelSelection }) => labelOf(MODELS, (modelSelection as Command | undefined)?.model),
}

const INTERACTION_MODES: Record<string, string> = { 'Plan first': 'plan', 'At once': 'default' }

export const planOption: ChatOption = {
  labels: Object.keys(INTERACTION_MODES),
  testedChanges: [
    ['Plan first', 'At once'],
    ['At once', 'Plan first'],
  ],
  expectShown: (phone, label) =>
    label === 'Plan first' ? phone.sees('Remove Plan first') : phone.seesNoMore('Remove Plan first'),
  async pick(phone, label) {
    if (label === 'At once') return phone.tap('Remove Plan first')
    await openMenu(phone)
    await phone.tap('Plan first')
    await closeMenu(phone)
  },
  createCommand: label => ({
    type: 'thread.interaction-mode.set',
    interactionMode: INTERACTION_MODES[label],
  }),
  labelFrom: ({ interactionMode }) => labelOf(INTERACTION_MODES, interactionMode),
}

export async function chooseOption(phone: AnyPhone, option: ChatOption, label: string): Promise<void> {
  await option.open?.(phone)
  await option.pick(phone, label)
}

/**
 * Returns the value that the phone shows, or null if it shows none. Waits for the expected value first, because the
 * change may still be on its way to the phone.
 */
export async function shownLabel(
  phone: AnyPhone,
  option: ChatOption,
  expected: string,
): Promise<string | null> {
  await option.open?.(phone)
  const waitForLabel = (label: string) => option.expectShown(phone, label).then(() => label)
  const label = await waitForLabel(expected).catch(() =>
    Promise.any(option.labels.map(waitForLabel)).catch(() => null),
  )
  await option.close?.(phone)
  return label
}

/** Changes the value as a user at the computer would. */
export const chooseAtComputer = (desktop: DemoDesktop, threadId: string, option: ChatOption, label: string) =>
  desktop.request('orchestration.dispatchCommand', {
    ...option.createCommand(label),
    threadId,
    commandId: randomUUID(),
    createdAt: new Date().toISOString(),
  })

/** Returns the value that was sent with this message. */
export async function sentLabel(desktop: DemoDesktop, option: ChatOption, text: string): Promise<unknown> {
  await desktop.untilReceived(text)
  const commands = await desktop.receivedRequests(text)
  return option.labelFrom(commands.at(-1)?.payload ?? {})
}

export const longPress = (phone: AnyPhone, text: string): Promise<void> =>
  phone instanceof Phone
    ? phone.page.getByText(text, { exact: true }).last().click({ delay: 700 })
    : (phone as HostedPhone).app.longPress(text)

/** Changes the default for new chats in the settings. The page for new chats stays open in another tab. */
export async function chooseInSettings(phone: AnyPhone, option: ChatOption, label: string): Promise<void> {
  const rows = option === modelOption ? ['Model', /^Claude/] : ['Before Tarn acts']
  // In the phone apps, the keyboard covers the tab bar after the user has started to write.
  if (option === modelOption && !(phone instanceof Phone)) await phone.open('/settings')
  else for (const name of ['More', 'Settings']) await phone.tap(name)
  if (phone instanceof Phone) for (const row of ['Advanced', ...rows]) await phone.tap(row)
  else await phone.open(option === modelOption ? '/settings/models?harness=claude' : '/settings/permissions')
  await phone.tap(label)
  const pages = phone instanceof Phone ? rows.length + 1 : 1
  for (let page = 0; page < pages; page++) await phone.tap('Back')
  await phone.tap('Chat')
}

/** Navigates within the app. Loading the address instead would lose the app's state in memory. */
export async function navigateTo(phone: AnyPhone, address: string): Promise<void> {
  if (phone instanceof Phone) {
    // After "Back", the app shows the previous page before the browser has gone back. The browser would then also leave
    // the page that is opened here.
    await delay(200 * timeoutFactor)
    return navigateWithoutReload(phone.page, address)
  }
  await phone.open(address)
  // The previous page still reacts to taps for a moment.
  await delay(500 * timeoutFactor)
}

/**
 * Cuts the connection between app and computer until `clearFaults` is called. A browser can still load the app's pages.
 */
export async function cutConnection(phone: AnyPhone, desktop: DemoDesktop): Promise<void> {
  await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
  await desktop.dropConnections()
  await phone.sees(/^(Reconnecting|Can't reach your computer)/)
}
