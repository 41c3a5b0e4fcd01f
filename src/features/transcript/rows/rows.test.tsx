// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ComposerQuote } from '@/features/composer/api/ComposerSeamsProvider'
import { ConnectionContext } from '@/features/connection/useConnection'
import { OutboxCancel, outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { clipboard } from '@/platform/clipboard'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import type {
  PendingMessageState,
  Turn,
  TurnItem,
  UserMessageItem,
} from '@/tarn/conversation/conversationTypes'
import { ChatGoneError } from '@/tarn/link/requestErrors'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { OutgoingMessageSender } from '@/tarn/outgoing/messageSender'
import { sampleAttachment, uploadedRef } from '@/tarn/testing/outgoingPhone'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { closeTextPrompt, type TextPromptRequest, usePendingTextPrompt } from '@/ui/dialogs/textPromptState'
import { Text } from '@/ui/text/Text'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { getDeletedMessageIds } from '../menus/messagesDeletedOnThisPhone'
import {
  advanceTime,
  connection,
  createChatActions,
  findButton,
  menuEntries,
  openContextMenu,
  pageText,
  pressButton,
  renderRows,
  unmount,
} from '../testing/renderRows'
import { TranscriptOpened, type TurnPosition, TurnPositionContext } from '../transcriptContexts'
import { PendingLine } from './PendingLine'
import { ReplyBlock } from './ReplyBlock'
import { StreamingSegment } from './StreamingSegment'
import { TurnFooter } from './TurnFooter'
import { UserMessage } from './UserMessage'

// Browsers only offer to share if they have a share sheet.
vi.hoisted(() => Object.assign(navigator, { share: async () => {} }))
// Vitest moves this call above the imports, so the rows get this router as well. A `push` is
// recorded and goes nowhere.
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

// Time stands still unless a test moves it, which makes limits such as 599 and 600 ms exact.
beforeEach(() => vi.useFakeTimers())
// The rows are unmounted first, so that their cleanup still runs on the fake timers that their
// timeouts were made with. Restoring the real timers comes last.
afterEach(() => {
  unmount()
  clearDialogs()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * The default text is also how the tests find the bubble whose menu they open. `fields` comes
 * last, so it replaces any default.
 */
const userMessage = (id: string, fields: Partial<UserMessageItem> = {}): UserMessageItem => ({
  type: 'user',
  id,
  text: 'Mend the list',
  at: 0,
  ...fields,
})
const reply = (id: string): TurnItem => ({ type: 'text', id, text: 'Mended', fileScope: {} })
/**
 * `copyText` is the same whatever the items are, so a test that copies a turn can expect `Mended`.
 */
const createTurn = (...items: TurnItem[]): Turn => ({ id: 'turn', items, copyText: 'Mended', footer: true })

// Each case differs from the first in one respect. A running turn or an older position removes
// only the edit. An id with `pending:` also removes the fork, and a message that still waits in
// the outbox can only be copied.
test.each([
  [
    'the newest message',
    userMessage('m'),
    {},
    ['Copy', 'Edit and resend', 'Fork chat from here', 'Hide on this phone'],
  ],
  [
    'a message in a running turn',
    userMessage('m'),
    { turnLive: true },
    ['Copy', 'Fork chat from here', 'Hide on this phone'],
  ],
  [
    'an older message',
    userMessage('m'),
    { standing: 'past' },
    ['Copy', 'Fork chat from here', 'Hide on this phone'],
  ],
  ['a message that was just sent', userMessage('pending:1'), {}, ['Copy', 'Hide on this phone']],
  ['a message in the outbox', userMessage('outbox:1', { pending: 'waiting' }), {}, ['Copy']],
] as const)(
  'the menu of a message offers the actions that are possible: %s',
  async (_, item, turnState, expectedEntries) => {
    // The cases have different shapes, so the annotation gives them one type in which both fields
    // may be absent. A missing `turnLive` counts as false, and a missing `standing` is passed on
    // as undefined.
    const { standing, turnLive = false }: { standing?: TurnPosition; turnLive?: boolean } = turnState
    await renderRows(<UserMessage isTurnRunning={turnLive} item={item} />, createChatActions(), standing)
    await openContextMenu('Mend the list')
    expect(menuEntries()).toEqual(expectedEntries)
  },
)

// `textContent` joins the quote and the message without a gap, hence `The lampWhy?`. The missing
// `>` shows that the quote was recognized. In the last case the quote holds only an image, which
// leaves no plain text, so the raw text stays.
test.each([
  ['> The lamp\n\nWhy?', 'The lampWhy?'],
  ['> The lamp', 'The lamp'],
  ['> ![](a.png)', '> ![](a.png)'],
])('the message %j is shown as %j, with its quote as a quote', async (text, shownText) => {
  await renderRows(<UserMessage isTurnRunning={false} item={userMessage('m', { text })} />)
  expect(document.body.textContent).toBe(shownText)
})

// Here `renderRows` gets no chat actions, and the entries that need a chat disappear.
test('outside of a chat, a message can only be copied, and a reply can also be selected and shared', async () => {
  await renderRows(<UserMessage isTurnRunning={false} item={userMessage('m')} />)
  await openContextMenu('Mend the list')
  expect(menuEntries()).toEqual(['Copy'])
  unmount()
  await renderRows(<ReplyBlock itemId="r" text="Mended" turn={createTurn(userMessage('m'), reply('r'))} />)
  await openContextMenu('Mended')
  expect(menuEntries()).toEqual(['Copy', 'Select text', 'Share'])
})

test('forking and retrying apply to the complete turn of a reply, quoting, hiding and selecting only to the reply', async () => {
  const actions = createChatActions()
  const quote = vi.fn()
  // The menu is opened on `first`, but the turn has a later reply and ends with an unsent message.
  // This tells apart what applies to the reply from what applies to the turn.
  const turn = createTurn(userMessage('m'), reply('first'), reply('last'), userMessage('pending:1'))
  const row = (of: Turn) => (
    <ComposerQuote value={quote}>
      <ReplyBlock itemId="first" text="Mended" turn={of} />
    </ComposerQuote>
  )
  // The second after the press lets delayed work of the menu finish before the expectations run.
  const choose = async (entry: string) => {
    await openContextMenu('Mended')
    await pressButton(entry)
    await advanceTime(1000)
  }
  await renderRows(row(turn), actions)
  await openContextMenu('Mended')
  // The last message of the turn isn't on the computer yet, so it can't be sent again.
  expect(menuEntries()).not.toContain('Retry')
  await choose('Fork chat from here')
  // The fork starts at `last`, the final reply of the turn, although the menu belongs to `first`.
  expect(actions.fork).toHaveBeenCalledWith('last')
  await choose('Ask about this')
  expect(quote).toHaveBeenCalledWith('Mended')
  await choose('Hide on this phone')
  expect([...getDeletedMessageIds('chat')]).toEqual(['first'])

  // The user's message has a normal id this time, so only the live header can be what removes
  // `Retry`. The cast allows a header with just the fields given here.
  const work = { type: 'header', id: 'h', live: true, entries: [] } as unknown as TurnItem
  await renderRows(row(createTurn(userMessage('m'), work, reply('first'))), actions)
  await openContextMenu('Mended')
  expect(menuEntries()).not.toContain('Retry')

  await renderRows(row(createTurn(userMessage('m'), reply('first'))), actions)
  await choose('Retry')
  // A retry sends the unchanged text with two arguments. An edit passes the earlier text as a
  // third.
  expect(actions.editAndResend).toHaveBeenCalledWith('m', 'Mend the list')
  await choose('Select text')
  expect(document.querySelector('[data-testid=step-sheet]')?.textContent).toContain('Mended')
})

/**
 * `Prompt` draws nothing. It copies the pending text prompt into this variable on each render, so
 * a test can read its initial text and answer it without any input field.
 */
let prompt: TextPromptRequest | null = null
function Prompt() {
  prompt = usePendingTextPrompt()
  return null
}

test('an edited message is only sent if its text has changed, and the new text is kept if sending fails', async () => {
  const actions = createChatActions()
  await renderRows(
    <>
      <UserMessage isTurnRunning={false} item={userMessage('m')} />
      <Prompt />
    </>,
    actions,
  )
  // Goes through the whole edit: open the menu, choose the entry, answer the prompt. `null` stands
  // for closing the prompt without an answer.
  const edit = async (next: string | null) => {
    await openContextMenu('Mend the list')
    await pressButton('Edit and resend')
    await advanceTime(1000)
    await act(async () => prompt && closeTextPrompt(prompt, next))
  }
  // Neither a cancelled prompt nor an unchanged text may reach `editAndResend`.
  await edit(null)
  await edit('Mend the list')
  expect(actions.editAndResend).not.toHaveBeenCalled()
  // Only the next call fails. The bubble keeps its old text after that, so it is still found by
  // `Mend the list`.
  vi.mocked(actions.editAndResend).mockRejectedValueOnce(new Error('No.'))
  await edit('Mend both lists')
  expect(actions.editAndResend).toHaveBeenCalledWith('m', 'Mend both lists', 'Mend the list')
  await openContextMenu('Mend the list')
  await pressButton('Edit and resend')
  await advanceTime(1000)
  // The prompt now starts with the text that failed to send, not with the text in the bubble.
  expect(prompt?.initial).toBe('Mend both lists')
  await act(async () => prompt && closeTextPrompt(prompt, null))
  // The chat continues on the computer.
  await renderRows(
    <TurnPositionContext value="past">
      <UserMessage isTurnRunning={false} item={userMessage('m')} />
    </TurnPositionContext>,
    actions,
  )
  // An older message normally has no `Edit and resend`, as the first table shows. Here the kept
  // text makes the entry stay.
  await openContextMenu('Mend the list')
  expect(menuEntries()).toContain('Edit and resend')
})

test('if the connection is lost while the user edits a message, an error appears immediately and the text is kept', async () => {
  // `value` returns this same object each time, so changing it later changes what the rows read.
  const link = { ...connection, connected: true }
  const actions = createChatActions()
  await renderRows(
    <ConnectionContext value={{ subscribe: () => () => {}, value: () => link }}>
      <UserMessage isTurnRunning={false} item={userMessage('m')} />
      <Prompt />
    </ConnectionContext>,
    actions,
  )
  await openContextMenu('Mend the list')
  await pressButton('Edit and resend')
  await advanceTime(1000)
  // The connection drops while the prompt is open, and no subscriber is told. The error can only
  // appear if the connection is read again when the prompt closes.
  link.connected = false
  await act(async () => prompt && closeTextPrompt(prompt, 'Mend both lists'))
  expect(getActiveDialog()?.title).toBe('Couldn’t send')
  expect(actions.editAndResend).not.toHaveBeenCalled()
  await openContextMenu('Mend the list')
  await pressButton('Edit and resend')
  await advanceTime(1000)
  expect(prompt?.initial).toBe('Mend both lists')
})

// `field` names the chat whose message field gets the text. A chat that continued keeps its own
// field, without options. For a deleted chat the field is `null`, and the options carry over the
// project and the plan mode.
test.each([
  ['has continued', new ChangedOnComputerError(), 'chat', ''],
  ['was deleted', new ChatGoneError(), null, '{"plan":true,"projectId":"p"}'],
])(
  "if the chat %s, an edited message moves to a message field, but a retried one doesn't",
  async (_, failure, field, options) => {
    const { drafts, outbox } = outgoingMessageManager
    // The sender is offline, so nothing leaves the outbox. Its `lastListedSettings` are where the
    // expected `{"plan":true,"projectId":"p"}` comes from. The casts allow a sender with only
    // these three members.
    const stopSending = outbox.startSendingMessages({
      isOnline: () => false,
      onChange: () => () => {},
      lastListedSettings: () => ({ projectId: 'p', choice: { interactionMode: 'plan' } }),
    } as Partial<OutgoingMessageSender> as OutgoingMessageSender)
    const editAndResend = () => Promise.reject(failure)
    const actions = createChatActions({ editAndResend: vi.fn(editAndResend) })
    const key = draftKey(undefined, field)
    const draft = () => drafts.readDraft(key)
    await renderRows(<TurnFooter canRetry turn={createTurn(userMessage('m'), reply('r'))} />, actions)
    await pressButton('Retry')
    expect(getActiveDialog()?.title).toBe('Couldn’t try again')
    // The draft is checked before the edit starts, so the text found further down can only come
    // from the edit.
    expect(draft()).toBe('')

    await renderRows(
      <>
        <UserMessage isTurnRunning={false} item={userMessage('m')} />
        <Prompt />
      </>,
      actions,
    )
    await openContextMenu('Mend the list')
    await pressButton('Edit and resend')
    await advanceTime(1000)
    await act(async () => prompt && closeTextPrompt(prompt, 'Mend both lists'))
    expect([draft(), drafts.readSerializedDraftOptions(key)]).toEqual(['Mend both lists', options])
    // Drafts and outbox belong to a manager that all cases share. Without these two calls, the
    // next case would start with this one's sender still registered.
    drafts.deleteDraft(key)
    stopSending()
  },
)

test('a turn is only retried once if the button is pressed twice, and a rejection is shown', async () => {
  // The promise stores its `reject` here when `editAndResend` is called. Until the test uses it,
  // the first attempt stays open.
  let refuse = (_: Error) => {}
  const editAndResend = vi.fn(() => new Promise<void>((_, reject) => (refuse = reject)))
  const turn = createTurn(userMessage('m'), reply('r'))
  await renderRows(<TurnFooter canRetry turn={turn} />, createChatActions({ editAndResend }))
  // Both clicks happen within one `act`, before React has rendered again. A button that is merely
  // disabled by the next render wouldn't stop the second click.
  act(() => {
    findButton('Retry')?.click()
    findButton('Retry')?.click()
  })
  expect(editAndResend).toHaveBeenCalledOnce()
  await act(async () => refuse(new Error('busy')))
  expect(getActiveDialog()?.title).toBe('Couldn’t try again')
  // Waits as long as the filter for accidental taps asks for. The press then counts as a second
  // attempt, so the rejection must have ended the first one.
  await advanceTime(MIN_USER_REACTION_MS)
  await pressButton('Retry')
  expect(editAndResend).toHaveBeenCalledTimes(2)
  await renderRows(<TurnFooter canRetry={false} turn={turn} />, createChatActions())
  expect(findButton('Retry')).toBeUndefined()
})

test('"Copied" only appears if the clipboard has accepted the text, and stays for two seconds after the last press', async () => {
  // The first write fails and all later ones succeed, so the first press must leave the label as
  // it was.
  const write = vi
    .spyOn(clipboard, 'writeText')
    .mockRejectedValueOnce(new Error('refused'))
    .mockResolvedValue()
  await renderRows(<TurnFooter canRetry turn={createTurn(reply('r'))} />)
  await pressButton('Copy response')
  expect(findButton('Copied')).toBeUndefined()
  await pressButton('Copy response')
  // The second press on `Copied` comes 1500 ms after the first success. The label is still there
  // 3499 ms after that success and goes at 3500 ms, so each press must restart the two seconds.
  await advanceTime(1500)
  await pressButton('Copied')
  await advanceTime(1999)
  expect(findButton('Copied')).toBeDefined()
  await advanceTime(1)
  expect(findButton('Copy response')).toBeDefined()
  expect(write).toHaveBeenCalledWith('Mended')
})

test('a message shows its status only if sending takes a while, and can be cancelled while it is waiting', async () => {
  const cancel = vi.fn()
  // One of two attachments is uploaded, which gives the `50%` below. For the first, `at` is 0, and
  // spreading 0 adds nothing.
  const half = [0, 1].map(at => ({
    ...sampleAttachment(`${at}`),
    ...(at && { uploaded: uploadedRef('1', '1') }),
  }))
  const line = (state: PendingMessageState) => (
    <OutboxCancel value={cancel}>
      <PendingLine id="outbox:7" state={state} files={half} />
    </OutboxCancel>
  )
  await renderRows(line('waiting'))
  expect(pageText()).toBe('Waiting for your computerCancel')
  await pressButton('Cancel this message')
  // The line is given `outbox:7`, but the cancel function gets the id without its prefix.
  expect(cancel).toHaveBeenCalledWith('7')
  await renderRows(line('sending'))
  // The status stays blank through 599 ms and appears at 600 ms, so a message that is sent quickly
  // never shows it.
  await advanceTime(599)
  expect(pageText().trim()).toBe('')
  await advanceTime(1)
  expect(pageText()).toBe('Sending…')
  await renderRows(line('uploading'))
  await advanceTime(600)
  expect(pageText()).toBe('Uploading… 50%Cancel')
  await renderRows(line('unsure'))
  expect(pageText()).toBe('Checking whether your computer got it…Cancel')
})

test('a reply fades in once, and only if it starts while the reader is watching', async () => {
  // Has the shape of a ref, so the test can change it without rendering anything again.
  const opened = { current: false }
  const segment = (streaming: boolean) => (
    <TranscriptOpened value={opened}>
      <StreamingSegment streaming={streaming}>
        <Text>Mended</Text>
      </StreamingSegment>
    </TranscriptOpened>
  )
  // Only a reply that fades in has a wrapper element.
  const fades = () => document.querySelector('#segment > * > *') !== null
  const see = (row: ReactNode) => renderRows(<div id="segment">{row}</div>)
  setReduceMotionPreference('off')
  await see(segment(true))
  expect(fades()).toBe(false)
  // The segment is already mounted when the transcript counts as opened. It must not start to fade
  // in late.
  opened.current = true
  await see(segment(true))
  expect(fades()).toBe(false)
  // Unmounting makes the next segment a new one, which is what lets it fade in.
  unmount()
  await see(segment(true))
  expect(fades()).toBe(true)
  // The wrapper stays when streaming ends. Removing it would make React mount the reply again.
  await see(segment(false))
  expect(fades()).toBe(true)
  unmount()
  // Everything else is as in the case that fades, so only the preference can prevent it here.
  setReduceMotionPreference('on')
  await see(segment(true))
  expect(fades()).toBe(false)
})
