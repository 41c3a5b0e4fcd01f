// @vitest-environment happy-dom
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { FileEntry, Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import type { TurnGroup } from '@/tarn/conversation/turnGrouping'
import { cacheTurnMetadata } from '@/tarn/conversation/turnMetadata'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { TranscriptTurn, type TranscriptTurnProps } from './TranscriptTurn'
import {
  connection,
  createChatActions,
  findButton,
  pageText,
  pressButton,
  renderRows,
  unmount,
} from './testing/renderRows'
import type { TurnPosition } from './transcriptContexts'

// Renders single turns and checks the page for the right text, buttons and spacing. Most tests go
// through `renderTurn`, which fills in a default turn. Those that need their own chat actions call
// `renderRows` directly. Rendering again without `unmount` updates the same turn, and several
// tests rely on the state that it keeps. Vitest moves the mock above the imports, so the
// components get the fake router.
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))
afterEach(unmount)

const file: FileEntry = { id: 'f', name: 'plan.docx', ref: { attachmentId: 'f' } }
const userMessage = (id = 'm', content = 'Mend the list'): TurnItem => ({
  type: 'user',
  id,
  text: content,
  at: 0,
})
const reply = (id: string, content: string): TurnItem => ({ type: 'text', id, text: content, fileScope: {} })
/**
 * `own` marks files that the user sent. They belong to the message only if it is the very next
 * item, so the order in the `items` arrays matters.
 */
const ownFiles: TurnItem = { type: 'files', id: 'm:files', files: [file], own: true }
const FERN = { name: 'Fern', mascot: 'tarnbot-pebble', color: 'jade' }

interface RenderOptions extends Partial<Omit<TranscriptTurnProps, 'turn'>> {
  turn?: Partial<Turn>
  position?: TurnPosition
}

async function renderTurn(items: TurnItem[], { position, ...props }: RenderOptions = {}) {
  // The overrides come last, so a test can replace any default. `props` still holds the partial
  // turn, which is why `turn` is passed after the spread below.
  const turn: Turn = { id: 'turn', items, copyText: 'Mended', footer: true, ...props.turn }
  await renderRows(
    <TranscriptTurn onError={() => {}} {...props} turn={turn} />,
    createChatActions(),
    position,
  )
}

test('the files of a message are shown once, together with the message', async () => {
  await renderTurn([ownFiles, userMessage()])
  expect(pageText().match(/plan\.docx/g)).toHaveLength(1)
  // Without a message after them, the files get a row of their own instead of disappearing.
  await renderTurn([ownFiles])
  expect(pageText()).toContain('plan.docx')
})

test('files are checked again when the agent has finished, but not for each of its replies', async () => {
  const command = vi.spyOn(connection, 'command').mockResolvedValue({ missing: true })
  const itemsOfReply = (id: string, streaming: boolean): TurnItem[] => [
    userMessage(),
    { type: 'text', id, text: 'I write the report', fileScope: {}, ...(streaming && { streaming }) },
    {
      type: 'files',
      id: `${id}:files`,
      files: [{ id: 'r', name: 'report.pdf', ref: { path: '/home/me/report.pdf' } }],
    },
  ]
  // The replies have different ids, but the turn keeps its id and stays live, so the reload key
  // stays 'turn:live' and one check serves all three.
  for (const id of ['1', '2', '3']) await renderTurn(itemsOfReply(id, true))
  expect(pageText()).not.toContain('report.pdf')
  expect(command).toHaveBeenCalledOnce()
  command.mockResolvedValue({ size: 1536 })
  // The key changes once, from 'turn:live' to 'turn', which brings the second check. The second
  // pass has the same key and must not add a third.
  for (let render = 0; render < 2; render++) await renderTurn(itemsOfReply('3', false))
  expect(pageText()).toContain('report.pdf')
  expect(command).toHaveBeenCalledTimes(2)
  command.mockRestore()
})

test('response actions are shown once, below the last text of the newest turn', async () => {
  await renderTurn([userMessage(), reply('1', 'First words'), reply('2', 'Last words')])
  expect(document.querySelectorAll('[aria-label="Copy response"]')).toHaveLength(1)
  expect(findButton('Retry')).toBeDefined()
  await renderTurn([userMessage(), reply('1', 'Words')], { hasRetryBelow: true })
  expect(findButton('Copy response')).toBeDefined()
  expect(findButton('Retry')).toBeUndefined()
  // In a Tarnbot's chat, the footer never offers a retry, even if there is no other retry button.
  await renderTurn([userMessage(), reply('1', 'Words')], { agent: FERN })
  expect(findButton('Retry')).toBeUndefined()
  await renderTurn([userMessage(), reply('1', 'Words')], { position: 'past' })
  // The footer is still mounted here, but inside a hidden view. It is removed only after the next
  // paint, hence the wait for frames below.
  expect(findButton('Copy response')?.closest('[style*="display: none"]')).not.toBeNull()
  await act(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  })
  expect(findButton('Copy response')).toBeUndefined()
})

test('the text that the user is selecting stays open when the next turn starts', async () => {
  // Waits in real time, so that an unmount planned for after the paint would have happened by
  // then. Checking earlier could find the sheet still open just because the footer hadn't been
  // removed yet.
  const waitForFrames = () => act(async () => new Promise(resolve => setTimeout(resolve, 1000)))
  await renderTurn([userMessage(), reply('1', 'Words')])
  await pressButton('More')
  await pressButton('Select text')
  await waitForFrames()
  const sheet = () => document.querySelector('[data-testid=step-sheet]')?.textContent
  // 'Mended' is the turn's `copyText` and doesn't occur in the reply, so finding it shows that the
  // sheet has the text of the whole turn.
  expect(sheet()).toContain('Mended')
  await renderTurn([userMessage(), reply('1', 'Words')], { position: 'past' })
  await waitForFrames()
  expect(sheet()).toContain('Mended')
  // The footer stays mounted for the sheet's sake, but its buttons are hidden.
  expect(findButton('Copy response')).toBeUndefined()
})

test('the notice about a stopped turn replaces the status line without moving the text below', async () => {
  const live = { type: 'header', id: 'h', live: true } as TurnItem
  const stopped: TurnItem = { type: 'notice', id: 'n', text: 'You stopped after 4s' }
  // Each item has a spacer above it whose inline style starts with its height. Their sum shows
  // whether extra space was reserved, without a real layout.
  const totalSpacerHeight = () => {
    const spacers = document.querySelectorAll<HTMLElement>('div[style^="height"]')
    return [...spacers].reduce((sum, { style }) => sum + Number.parseFloat(style.height), 0)
  }
  await renderTurn([userMessage(), stopped, reply('1', 'Words')])
  // Measured on a turn that was never live. Once a turn has seen a live header, it remembers that
  // until it is unmounted.
  const heightWithoutHeader = totalSpacerHeight()
  unmount()
  await renderTurn([userMessage(), live, reply('1', 'Words')])
  // The header is gone, so a height is reserved, but the text follows a notice and must not get
  // it. Otherwise the sum would grow by the height of the status line.
  await renderTurn([userMessage(), stopped, reply('1', 'Words')])
  expect(totalSpacerHeight()).toBe(heightWithoutHeader)
})

test('a message that the agent never read can be sent again, as a new message if others have followed', async () => {
  const unread: TurnItem = { type: 'notice', id: 'n', text: 'Stopped before', unread: true }
  const actions = createChatActions()
  const turn: Turn = { id: 'turn', items: [userMessage(), unread], copyText: '' }
  await renderRows(<TranscriptTurn onError={() => {}} turn={turn} />, actions)
  await pressButton('Send again')
  expect(actions.editAndResend).toHaveBeenCalledExactlyOnceWith('m', 'Mend the list')
  unmount()
  await renderRows(<TranscriptTurn onError={() => {}} turn={turn} />, actions, 'past')
  await pressButton('Send again')
  expect(actions.resendAsNewMessage).toHaveBeenCalledExactlyOnceWith('m')
  // `actions` is kept across the unmount, so the count is still one from the first press: the
  // second press didn't edit the old message.
  expect(actions.editAndResend).toHaveBeenCalledOnce()
  unmount()
  // A message with a file can only be sent again while it is the newest one. In a Tarnbot's chat, the newest turn is
  // marked as `newest` instead of `open`.
  const withFile = { ...turn, items: [ownFiles, ...turn.items] }
  await renderRows(<TranscriptTurn onError={() => {}} turn={withFile} agent={FERN} />, actions, 'newest')
  await pressButton('Send again')
  expect(actions.editAndResend).toHaveBeenCalledTimes(2)
  unmount()
  // Sending it as a new message would lose the file, so no button is offered.
  await renderRows(<TranscriptTurn onError={() => {}} turn={withFile} />, actions, 'past')
  expect(findButton('Send again')).toBeUndefined()
})

test('choices, documents and work are rendered, and unknown item types are skipped', async () => {
  // The cast gets a type past the compiler that `TurnItem` doesn't include, as a newer computer
  // might send it. It must render nothing and leave its neighbors alone.
  const unknown = { type: 'hologram', id: 'x' } as unknown as TurnItem
  await renderTurn([
    unknown,
    { type: 'choices', id: 'c', options: ['Every morning'] },
    { type: 'document', id: 'd', documentId: 'd', title: 'The plan', kind: 'note' },
    {
      type: 'work',
      id: 'w',
      live: false,
      phases: [
        { type: 'phase', id: 'p', kind: 'run', title: '', steps: [], summary: { label: 'Ran 3 commands' } },
      ],
    },
  ])
  for (const text of ['Every morning', 'The plan', 'Ran 3 commands']) expect(pageText()).toContain(text)
})

test('a turn shows details from its thread that arrive after the first render', async () => {
  await renderTurn([userMessage(), { type: 'elsewhere', id: 'shown', what: 'visual', title: 'Tides' }])
  expect(pageText()).toContain('Open this chat on your computer')
  const thread = { threadId: 't', title: 'Fix the horn', provider: 'codex', model: 'm', environment: 'local' }
  const activities = [
    { id: 'created', kind: 'tarn.thread.created', payload: { operationId: 'o', threads: [thread] } },
    { id: 'shown', kind: 'tarn-visual.shown', payload: { visualId: 'v', format: 'openui' } },
  ]
  // The group has the same id as the rendered turn, and its second activity the same id as the
  // 'elsewhere' item. These ids tie the late details to what is already on the page.
  const group = { id: 'turn', activities } as unknown as TurnGroup
  await act(async () => cacheTurnMetadata({ id: 'chat' } as Thread, group))
  expect(pageText()).toContain('Fix the horn')
  expect(pageText()).not.toContain('Open this chat on your computer')
})

test('a closed chat is garbage-collected', async () => {
  setFlagsFromString('--expose_gc')
  // V8 adds `gc` only to contexts created after the flag is set, so it is fetched from a new one.
  const collect: () => void = runInNewContext('gc')
  await renderTurn([reply('1', '```\nlamp --on\n```')])
  // Only a weak reference is kept. A variable holding the element itself would keep it alive, and
  // the test could never pass.
  const codeBlock = new WeakRef(document.querySelector('[data-testid=markdown-code-block]')!)
  unmount()
  // A `WeakRef` that was just read keeps its target until the current job ends, so collecting has
  // to be tried again in later jobs.
  await vi.waitFor(() => {
    collect()
    // Compares first, so that `expect` gets a boolean and the error of a failed attempt can't hold
    // on to the element.
    expect(codeBlock.deref() === undefined).toBe(true)
  })
})
