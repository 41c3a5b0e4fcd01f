// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ComposerQuote } from '@/features/composer/seams/ComposerSeams'
import { ConnectionContext } from '@/features/connection/useConnection'
import { OutboxCancel, outgoing } from '@/features/sessions/outgoing'
import { clipboard } from '@/platform/clipboard'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import type { Pending, Turn, TurnItem, UserItem } from '@/tarn/conversation/types'
import { ChatGone } from '@/tarn/link/failures'
import { draftKey } from '@/tarn/outgoing/drafts'
import { file, uploadedAs } from '@/tarn/testing/outgoingPhone'
import { QUICK_MS } from '@/ui/consent/touches'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { finishPrompt, type TextPromptRequest, usePendingPrompt } from '@/ui/dialogs/promptState'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { Text } from '@/ui/text/Text'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { type Standing, TranscriptOpened, TurnStanding } from '../contexts'
import { getDeletedMessageIds } from '../menus/deletedMessages'
import {
  askForMenu,
  button,
  chatActions,
  choices,
  connection,
  leave,
  pass,
  press,
  read,
  text,
} from '../testing/reader'
import { PendingLine } from './PendingLine'
import { ReplyBlock } from './ReplyBlock'
import { StreamingSegment } from './StreamingSegment'
import { TurnFooter } from './TurnFooter'
import { UserMessage } from './UserMessage'

// Only a browser with a share sheet offers to share.
vi.hoisted(() => Object.assign(navigator, { share: async () => {} }))
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  leave()
  clearDialogs()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const said = (id: string, fields: Partial<UserItem> = {}): UserItem => ({
  type: 'user',
  id,
  text: 'Mend the list',
  at: 0,
  ...fields,
})
const reply = (id: string): TurnItem => ({ type: 'text', id, text: 'Mended', fileScope: {} })
const turnOf = (...items: TurnItem[]): Turn => ({ id: 'turn', items, copyText: 'Mended', footer: true })

test.each([
  ['the newest', said('m'), {}, ['Copy', 'Edit and resend', 'Fork chat from here', 'Hide on this phone']],
  [
    'one of a turn that works',
    said('m'),
    { turnLive: true },
    ['Copy', 'Fork chat from here', 'Hide on this phone'],
  ],
  ['an older one', said('m'), { standing: 'past' }, ['Copy', 'Fork chat from here', 'Hide on this phone']],
  ['one just sent', said('pending:1'), {}, ['Copy', 'Hide on this phone']],
  ['one in the outbox', said('outbox:1', { pending: 'waiting' }), {}, ['Copy']],
] as const)('the menu of a message offers what can be done with it: %s', async (_, item, place, offered) => {
  const { standing, turnLive = false }: { standing?: Standing; turnLive?: boolean } = place
  await read(<UserMessage turnLive={turnLive} item={item} />, chatActions(), standing)
  await askForMenu('Mend the list')
  expect(choices()).toEqual(offered)
})

test('outside a chat a message can be copied, a reply also read and shared', async () => {
  await read(<UserMessage turnLive={false} item={said('m')} />)
  await askForMenu('Mend the list')
  expect(choices()).toEqual(['Copy'])
  leave()
  await read(<ReplyBlock itemId="r" text="Mended" turn={turnOf(said('m'), reply('r'))} />)
  await askForMenu('Mended')
  expect(choices()).toEqual(['Copy', 'Select text', 'Share'])
})

test('a reply forks and retries its whole turn, and is quoted, hidden and read by itself', async () => {
  const actions = chatActions()
  const quote = vi.fn()
  const turn = turnOf(said('m'), reply('first'), reply('last'), said('pending:1'))
  const row = (of: Turn) => (
    <ComposerQuote value={quote}>
      <ReplyBlock itemId="first" text="Mended" turn={of} />
    </ComposerQuote>
  )
  const choose = async (entry: string) => {
    await askForMenu('Mended')
    await press(entry)
    await pass(1000)
  }
  await read(row(turn), actions)
  await askForMenu('Mended')
  // The turn's last message is not on the computer yet, so there is nothing to send again.
  expect(choices()).not.toContain('Retry')
  await choose('Fork chat from here')
  expect(actions.fork).toHaveBeenCalledWith('last')
  await choose('Ask about this')
  expect(quote).toHaveBeenCalledWith('Mended')
  await choose('Hide on this phone')
  expect([...getDeletedMessageIds('chat')]).toEqual(['first'])

  await read(row(turnOf(said('m'), reply('first'))), actions)
  await choose('Retry')
  expect(actions.editAndResend).toHaveBeenCalledWith('m', 'Mend the list')
  await choose('Select text')
  expect(document.querySelector('[data-testid=step-sheet]')?.textContent).toContain('Mended')
})

let prompt: TextPromptRequest | null = null
function Prompt() {
  prompt = usePendingPrompt()
  return null
}

test('a message is sent again only when its words have changed, and keeps them when it was refused', async () => {
  const actions = chatActions()
  await read(
    <>
      <UserMessage turnLive={false} item={said('m')} />
      <Prompt />
    </>,
    actions,
  )
  const edit = async (next: string | null) => {
    await askForMenu('Mend the list')
    await press('Edit and resend')
    await pass(1000)
    await act(async () => prompt && finishPrompt(prompt, next))
  }
  await edit(null)
  await edit('Mend the list')
  expect(actions.editAndResend).not.toHaveBeenCalled()
  vi.mocked(actions.editAndResend).mockRejectedValueOnce(new Error('No.'))
  await edit('Mend both lists')
  expect(actions.editAndResend).toHaveBeenCalledWith('m', 'Mend both lists')
  await askForMenu('Mend the list')
  await press('Edit and resend')
  await pass(1000)
  expect(prompt?.initial).toBe('Mend both lists')
  await act(async () => prompt && finishPrompt(prompt, null))
  // The chat goes on at the computer.
  await read(
    <TurnStanding value="past">
      <UserMessage turnLive={false} item={said('m')} />
    </TurnStanding>,
    actions,
  )
  await askForMenu('Mend the list')
  expect(choices()).toContain('Edit and resend')
})

test('a message that was edited while the link broke is told at once that it can’t go, and keeps its words', async () => {
  const link = { ...connection, connected: true }
  const actions = chatActions()
  await read(
    <ConnectionContext value={{ subscribe: () => () => {}, value: () => link }}>
      <UserMessage turnLive={false} item={said('m')} />
      <Prompt />
    </ConnectionContext>,
    actions,
  )
  await askForMenu('Mend the list')
  await press('Edit and resend')
  await pass(1000)
  link.connected = false
  await act(async () => prompt && finishPrompt(prompt, 'Mend both lists'))
  expect(getActiveDialog()?.title).toBe('Couldn’t send')
  expect(actions.editAndResend).not.toHaveBeenCalled()
  await askForMenu('Mend the list')
  await press('Edit and resend')
  await pass(1000)
  expect(prompt?.initial).toBe('Mend both lists')
})

test.each([
  ['has gone on', new ChangedSince(), 'chat'],
  ['is gone', new ChatGone(), null],
])('where the chat %s, only words that were edited go to a message field', async (_, failure, field) => {
  const editAndResend = () => Promise.reject(failure)
  const actions = chatActions({ editAndResend: vi.fn(editAndResend) })
  const draft = () => outgoing.drafts.readDraft(draftKey(undefined, field))
  await read(<TurnFooter retry turn={turnOf(said('m'), reply('r'))} />, actions)
  await press('Retry')
  expect(getActiveDialog()?.title).toBe('Couldn’t try again')
  expect(draft()).toBe('')

  await read(
    <>
      <UserMessage turnLive={false} item={said('m')} />
      <Prompt />
    </>,
    actions,
  )
  await askForMenu('Mend the list')
  await press('Edit and resend')
  await pass(1000)
  await act(async () => prompt && finishPrompt(prompt, 'Mend both lists'))
  expect(draft()).toBe('Mend both lists')
})

test('a turn is tried again once, however often it is asked for, and a refusal is told', async () => {
  let refuse = (_: Error) => {}
  const editAndResend = vi.fn(() => new Promise<void>((_, reject) => (refuse = reject)))
  const turn = turnOf(said('m'), reply('r'))
  await read(<TurnFooter retry turn={turn} />, chatActions({ editAndResend }))
  act(() => {
    button('Retry')?.click()
    button('Retry')?.click()
  })
  expect(editAndResend).toHaveBeenCalledOnce()
  await act(async () => refuse(new Error('busy')))
  expect(getActiveDialog()?.title).toBe('Couldn’t try again')
  await pass(QUICK_MS)
  await press('Retry')
  expect(editAndResend).toHaveBeenCalledTimes(2)
  await read(<TurnFooter retry={false} turn={turn} />, chatActions())
  expect(button('Retry')).toBeUndefined()
})

test('copied is said only when the clipboard has taken it, and for two seconds after the last time', async () => {
  const write = vi
    .spyOn(clipboard, 'writeText')
    .mockRejectedValueOnce(new Error('refused'))
    .mockResolvedValue()
  await read(<TurnFooter retry turn={turnOf(reply('r'))} />)
  await press('Copy response')
  expect(button('Copied')).toBeUndefined()
  await press('Copy response')
  await pass(1500)
  await press('Copied')
  await pass(1999)
  expect(button('Copied')).toBeDefined()
  await pass(1)
  expect(button('Copy response')).toBeDefined()
  expect(write).toHaveBeenCalledWith('Mended')
})

test('a message on its way says so, quickly sent ones say nothing, and a waiting one can be taken back', async () => {
  const cancel = vi.fn()
  const half = [0, 1].map(at => ({ ...file(`${at}`), ...(at && { uploaded: uploadedAs('1', '1') }) }))
  const line = (state: Pending) => (
    <OutboxCancel value={cancel}>
      <PendingLine id="outbox:7" state={state} files={half} />
    </OutboxCancel>
  )
  await read(line('waiting'))
  expect(text()).toBe('Waiting for your computerCancel')
  await press('Cancel this message')
  expect(cancel).toHaveBeenCalledWith('7')
  await read(line('sending'))
  await pass(599)
  expect(text().trim()).toBe('')
  await pass(1)
  expect(text()).toBe('Sending…')
  await read(line('uploading'))
  await pass(600)
  expect(text()).toBe('Uploading… 50%Cancel')
  await read(line('unsure'))
  expect(text()).toBe('Checking whether your computer got it…Cancel')
})

test('only a reply that begins before the eyes of the reader comes in softly, and it does so once', async () => {
  const opened = { current: false }
  const segment = (streaming: boolean) => (
    <TranscriptOpened value={opened}>
      <StreamingSegment streaming={streaming}>
        <Text>Mended</Text>
      </StreamingSegment>
    </TranscriptOpened>
  )
  // What fades stands in a wrapper of its own.
  const fades = () => document.querySelector('#segment > * > *') !== null
  const see = (row: ReactNode) => read(<div id="segment">{row}</div>)
  setReduceMotionPreference('off')
  await see(segment(true))
  expect(fades()).toBe(false)
  opened.current = true
  await see(segment(true))
  expect(fades()).toBe(false)
  leave()
  await see(segment(true))
  expect(fades()).toBe(true)
  await see(segment(false))
  expect(fades()).toBe(true)
  leave()
  setReduceMotionPreference('on')
  await see(segment(true))
  expect(fades()).toBe(false)
})
