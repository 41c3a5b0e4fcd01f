// @vitest-environment happy-dom
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { TurnGroup } from '@/tarn/conversation/grouping'
import { recordSideFacts } from '@/tarn/conversation/sideTables'
import type { FileEntry, Turn, TurnItem } from '@/tarn/conversation/types'
import type { Thread } from '@/tarn/live/records'
import type { Standing } from './contexts'
import { TranscriptTurn, type TranscriptTurnProps } from './TranscriptTurn'
import { button, chatActions, leave, press, read, text } from './testing/reader'

vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))
afterEach(leave)

const file: FileEntry = { id: 'f', name: 'plan.docx', ref: { attachmentId: 'f' } }
const said = (id = 'm', words = 'Mend the list'): TurnItem => ({ type: 'user', id, text: words, at: 0 })
const reply = (id: string, words: string): TurnItem => ({ type: 'text', id, text: words, fileScope: {} })
const own: TurnItem = { type: 'files', id: 'm:files', files: [file], own: true }
const FERN = { name: 'Fern', mascot: 'tarnbot-pebble', color: 'jade' }

interface Drawn extends Partial<Omit<TranscriptTurnProps, 'turn'>> {
  turn?: Partial<Turn>
  standing?: Standing
}

async function draw(items: TurnItem[], { standing, ...props }: Drawn = {}) {
  const turn: Turn = { id: 'turn', items, copyText: 'Mended', footer: true, ...props.turn }
  await read(<TranscriptTurn onError={() => {}} {...props} turn={turn} />, chatActions(), standing)
}

test('the files of a message stand in its row, once', async () => {
  await draw([own, said()])
  expect(text().match(/plan\.docx/g)).toHaveLength(1)
  await draw([own])
  expect(text()).toContain('plan.docx')
})

test('what can be done with the newest answer stands once, under its last words', async () => {
  await draw([said(), reply('1', 'First words'), reply('2', 'Last words')])
  expect(document.querySelectorAll('[aria-label="Copy response"]')).toHaveLength(1)
  expect(button('Retry')).toBeDefined()
  await draw([said(), reply('1', 'Words')], { retryOffered: true })
  expect(button('Copy response')).toBeDefined()
  expect(button('Retry')).toBeUndefined()
  await draw([said(), reply('1', 'Words')], { agent: FERN })
  expect(button('Retry')).toBeUndefined()
  await draw([said(), reply('1', 'Words')], { standing: 'past' })
  expect(button('Copy response')?.closest('[style*="display: none"]')).not.toBeNull()
  await act(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  })
  expect(button('Copy response')).toBeUndefined()
})

test('that a reply was stopped is said where its line of work stood', async () => {
  const live = { type: 'header', id: 'h', live: true } as TurnItem
  const stopped: TurnItem = { type: 'notice', id: 'n', text: 'You stopped after 4s' }
  const roomAbove = () => {
    const rooms = document.querySelectorAll<HTMLElement>('div[style^="height"]')
    return [...rooms].reduce((sum, { style }) => sum + Number.parseFloat(style.height), 0)
  }
  await draw([said(), stopped, reply('1', 'Words')])
  const read = roomAbove()
  leave()
  await draw([said(), live, reply('1', 'Words')])
  await draw([said(), stopped, reply('1', 'Words')])
  expect(roomAbove()).toBe(read)
})

test('a message that was never taken up can be sent again, at the end of the chat once others followed', async () => {
  const unread: TurnItem = { type: 'notice', id: 'n', text: 'Stopped before', unread: true }
  const actions = chatActions()
  const turn: Turn = { id: 'turn', items: [said(), unread], copyText: '' }
  await read(<TranscriptTurn onError={() => {}} turn={turn} />, actions)
  await press('Send again')
  expect(actions.editAndResend).toHaveBeenCalledExactlyOnceWith('m', 'Mend the list')
  leave()
  await read(<TranscriptTurn onError={() => {}} turn={turn} />, actions, 'past')
  await press('Send again')
  expect(actions.sendFollowUp).toHaveBeenCalledExactlyOnceWith('Mend the list')
  expect(actions.editAndResend).toHaveBeenCalledOnce()
  leave()
  // With its file only as long as nothing followed, as in a Tarnbot's newest turn.
  const withFile = { ...turn, items: [own, ...turn.items] }
  await read(<TranscriptTurn onError={() => {}} turn={withFile} agent={FERN} />, actions, 'newest')
  await press('Send again')
  expect(actions.editAndResend).toHaveBeenCalledTimes(2)
  leave()
  await read(<TranscriptTurn onError={() => {}} turn={withFile} />, actions, 'past')
  expect(button('Send again')).toBeUndefined()
})

test('items that no thread holds are drawn, and those that this phone does not know are left out', async () => {
  const unknown = { type: 'hologram', id: 'x' } as unknown as TurnItem
  await draw([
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
  for (const words of ['Every morning', 'The plan', 'Ran 3 commands']) expect(text()).toContain(words)
})

test('a turn that was drawn before its thread came shows what only the thread tells', async () => {
  await draw([said(), { type: 'elsewhere', id: 'shown', what: 'visual', title: 'Tides' }])
  expect(text()).toContain('Open this chat on your computer')
  const thread = { threadId: 't', title: 'Fix the horn', provider: 'codex', model: 'm', environment: 'local' }
  const activities = [
    { id: 'created', kind: 'tarn.thread.created', payload: { operationId: 'o', threads: [thread] } },
    { id: 'shown', kind: 'tarn-visual.shown', payload: { visualId: 'v', format: 'openui' } },
  ]
  const group = { id: 'turn', activities } as unknown as TurnGroup
  await act(async () => recordSideFacts({ id: 'chat' } as Thread, group))
  expect(text()).toContain('Fix the horn')
  expect(text()).not.toContain('Open this chat on your computer')
})

test('nothing of a chat that was left stays in memory', async () => {
  setFlagsFromString('--expose_gc')
  const collect: () => void = runInNewContext('gc')
  await draw([reply('1', '```\nlamp --on\n```')])
  const drawn = new WeakRef(document.querySelector('[data-testid=markdown-code-block]')!)
  leave()
  await vi.waitFor(() => {
    collect()
    expect(drawn.deref() === undefined).toBe(true)
  })
})
