// @vitest-environment happy-dom
import { act, useEffect, useImperativeHandle } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { keptValue, ownField } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import { type ShownQuestion, type Workspace, WorkspaceContext } from '@/features/sessions/useWorkspace'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { answersField, answersShape } from '@/tarn/outgoing/besideDrafts'
import type { ReadableProps } from '@/ui/consent/Readable'
import { STILL_MS } from '@/ui/consent/useStoodStill'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import type { CardRoom } from './cardRoom'
import { askedIn, useAnswersToNobody } from './keptAnswers'
import { QuestionCard } from './QuestionCard'
import { NEWS_MS } from './useAnswer'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
vi.mock('expo-router', () => ({ router: {} }))
vi.mock('react-native-safe-area-context', () => ({ useSafeAreaInsets: () => ({ top: 0, bottom: 0 }) }))
const WIDE_REASON = '可以清理，但删除以后无法恢复'
// A test's browser lays out nothing.
vi.mock('@/ui/text/useCutText', () => ({
  useCutText: (text: string) => ({ isCut: text === WIDE_REASON, shown: text, watch: {} }),
}))
// Nor does it scroll.
const parts = new Set<() => void>()
const scrollToEnd = vi.fn()
vi.mock('@/ui/consent/Readable', () => ({
  Readable: ({ ref, onResize, children }: ReadableProps) => {
    useImperativeHandle(ref, () => ({ scrollToEnd }) as never)
    useEffect(() => {
      if (!onResize) return
      parts.add(onResize)
      return () => void parts.delete(onResize)
    })
    return children
  },
}))
const resize = () =>
  act(async () => {
    for (const tell of parts) tell()
  })

const room: Partial<CardRoom> = {}
vi.mock('./cardRoom', async importOriginal => {
  const { useCardRoom } = await importOriginal<typeof import('./cardRoom')>()
  return { useCardRoom: () => ({ ...useCardRoom(), ...room }) }
})

const answerQuestion = vi.fn<(...given: unknown[]) => Promise<void>>()
const keepQuestionOpen = vi.fn(async () => {})
const value = { answerQuestion, keepQuestionOpen, sessions: [], allTarnbots: [], routeProjects: [] }
const workspace = { subscribe: () => () => {}, value: () => value } as unknown as Workspace

let host: HTMLElement
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  vi.clearAllMocks()
  clearDialogs()
  vi.useFakeTimers()
  host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
})
// What is still drawn goes on after the test's browser is gone.
afterEach(async () => {
  await act(async () => root.unmount())
  vi.useRealTimers()
})

const stand = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
const show = async (prompt: Omit<ShownQuestion, 'displayId'>) => {
  await draw(prompt)
  await stand(STILL_MS)
}
const draw = (prompt: Omit<ShownQuestion, 'displayId'>) =>
  act(async () =>
    root.render(
      <WorkspaceContext value={workspace}>
        <QuestionCard conversationId="chat" prompt={{ ...prompt, displayId: 1 }} />
      </WorkspaceContext>,
    ),
  )
/** The newest: a card that fades out is still there. */
const named = (name: string) => [...host.querySelectorAll<HTMLElement>(`[aria-label="${name}"]`)].at(-1)
const press = (name: string) => act(async () => named(name)?.click())
const typeInto = (name: string, text: string) =>
  act(async () => {
    const field = named(name) as HTMLTextAreaElement
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
const isDisabled = (name: string) => named(name)?.getAttribute('aria-disabled') === 'true'

const approval = (id: string): QuestionPrompt => ({
  requestId: `approval:${id}`,
  title: `Run ${id}?`,
  questions: [{ id: 'decision', prompt: `$ ${id}`, multiSelect: false, allowCustom: false, options: [] }],
})
const question = (id: string) => ({
  id,
  prompt: `${id}?`,
  multiSelect: false,
  allowCustom: true,
  options: [{ id: 'Yes', label: 'Yes' }],
})

test('a decision that failed can be made again, one that arrived is final', async () => {
  await show(approval('ls'))
  answerQuestion.mockRejectedValueOnce(new Error('Disconnected'))
  await press('Allow once')
  await stand(NEWS_MS)
  expect(getActiveDialog()?.title).toBe('Answer not sent')
  expect(isDisabled('Allow once')).toBe(false)
  answerQuestion.mockResolvedValueOnce()
  await press('Deny')
  await press('Allow once')
  expect([isDisabled('Allow once'), isDisabled('Deny')]).toEqual([true, true])
  expect(answerQuestion.mock.calls.at(-1)).toMatchObject([
    'chat',
    approval('ls'),
    { kind: 'answered', answers: { decision: ['decline'] } },
  ])
  expect(answerQuestion).toHaveBeenCalledTimes(2)
})

test.each([
  ['that another answer came first', new Error('Nothing waits for this answer.'), 'Answered elsewhere'],
  ['that another question was asked', new ChangedSince(), 'Answer not sent'],
])('who answers too late hears %s', async (_, reason, title) => {
  let refuse = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = reject
    }),
  )
  await show(approval('ls'))
  await press('Allow once')
  await act(async () => refuse(reason))
  await draw(approval('pwd'))
  await stand(NEWS_MS)
  expect(getActiveDialog()?.title).toBe(title)
})

test('a tap that was meant for one card never answers the card that takes its place', async () => {
  answerQuestion.mockResolvedValue()
  await show(approval('npm test'))
  await draw(approval('rm -rf ~'))
  await press('Allow once')
  await stand(STILL_MS / 2)
  await press('Allow once')
  expect(answerQuestion).not.toHaveBeenCalled()
  await stand(STILL_MS / 2)
  await press('Allow once')
  expect(answerQuestion.mock.calls.map(([, asked]) => asked)).toMatchObject([approval('rm -rf ~')])
})

test('a reason that goes on after its place can be read in whole, however few characters it has', async () => {
  const path = '/srv/orders.csv'
  const questions = [
    { ...approval(path).questions[0]!, prompt: path, asked: [{ is: 'path' as const, text: path }] },
  ]
  await show({ requestId: 'approval:1', reason: '可以清理', questions })
  expect(host.textContent).toContain('可以清理')
  expect(host.textContent).not.toContain('Show details')
  await show({ requestId: 'approval:2', reason: WIDE_REASON, questions })
  expect(host.textContent).toContain('Show details')
})

test('where the computer sent only the start of a command, the card says so, and so do its details', async () => {
  const [question] = approval('rm -r a && cp …').questions
  await show({ requestId: 'approval:1', questions: [{ ...question!, isCut: true }] })
  expect(host.textContent).toContain('Only the start is shown.')
  const more = [...host.querySelectorAll<HTMLElement>('[role=button]')].find(each =>
    each.textContent?.startsWith('Show details'),
  )
  await act(async () => more?.click())
  const details = document.querySelector('[data-testid=approval-details]')
  expect(details?.textContent).toMatch(/^.*Only the start is shown./s)
})

test('questions are answered one by one and sent together', async () => {
  answerQuestion.mockResolvedValue()
  const asked = { requestId: 'r', questions: [question('First'), question('Second')] }
  await show(asked)
  await press('Continue')
  expect(host.textContent).toContain('First?')
  await press('Skip')
  await press('Yes')
  await press('Send')
  expect(answerQuestion).toHaveBeenCalledWith('chat', expect.objectContaining(asked), {
    kind: 'answered',
    answers: { Second: ['Yes'] },
  })
  expect(isDisabled('Send')).toBe(true)
  expect(named('Send')?.getAttribute('aria-busy')).toBe('true')
})

test('the field of a question without choices is in sight once the keyboard has come', async () => {
  await show({ requestId: 'r', questions: [{ ...question('Name'), options: [] }] })
  await resize()
  expect(scrollToEnd).not.toHaveBeenCalled()
  await act(async () => named('Type your answer')?.focus())
  await resize()
  expect(scrollToEnd).toHaveBeenCalled()
})

function Elsewhere({ asked }: { asked: QuestionPrompt | null }) {
  useAnswersToNobody('chat', asked, 'draft')
  return null
}

test('a field stays the same one when the keyboard rises or the phone is turned', async () => {
  const prompt = { requestId: 'q', questions: [{ ...question('a'), options: [] }] }
  room.isFlat = false
  await show(prompt)
  const field = named('Type your answer')
  room.isFlat = true
  await show(prompt)
  expect(field).toBeDefined()
  expect(named('Type your answer')).toBe(field)
  delete room.isFlat
})

test('what was answered so far is there again after a look elsewhere, and is said when nobody asks any more', async () => {
  const asked = { requestId: 'kept', questions: [question('First'), question('Second')] }
  await show(asked)
  await press('Yes')
  await press('Continue')
  await press('Other')
  await typeInto('Type your answer', 'Blue')
  await act(async () => root.render(<Elsewhere asked={asked} />))
  await show(asked)
  expect(host.textContent).toContain('2 of 2')
  expect((named('Type your answer') as HTMLTextAreaElement).value).toBe('Blue')
  await act(async () => root.render(<Elsewhere asked={null} />))
  expect(outgoing.drafts.readDraft('draft')).toBe('Blue')
  await show(asked)
  expect(host.textContent).toContain('1 of 2')
})

test('what was typed for a question that somebody else has answered meanwhile is in the draft', async () => {
  const asked = { requestId: 'late', questions: [question('Name')], displayId: 1 }
  const chat = (now: ShownQuestion | null) =>
    act(async () =>
      root.render(
        <WorkspaceContext value={workspace}>
          <Elsewhere asked={now} />
          {now && <QuestionCard conversationId="chat" prompt={now} />}
        </WorkspaceContext>,
      ),
    )
  await chat(asked)
  await stand(STILL_MS)
  await press('Other')
  await typeInto('Type your answer', 'Old Tom')
  let refuse = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = reject
    }),
  )
  await press('Send')
  await act(async () => refuse(new Error('Nothing waits for this answer.')))
  await chat(null)
  await stand(NEWS_MS)
  expect(getActiveDialog()?.title).toBe('Answered elsewhere')
  expect(outgoing.drafts.readDraft('draft')).toContain('Old Tom')
})

test('an answer that is on its way is in no draft, though its card was touched since', async () => {
  const asked = { requestId: 'sent', questions: [question('First'), { ...question('Name'), options: [] }] }
  answerQuestion.mockReturnValueOnce(new Promise(() => {}))
  await show(asked)
  await press('Other')
  await typeInto('Type your answer', 'Violet')
  await press('Continue')
  await press('Skip')
  await act(async () => named('Type your answer')?.focus())
  await act(async () => root.render(<Elsewhere asked={null} />))
  expect(outgoing.drafts.readDraft('draft')).not.toContain('Violet')
})

test('while an answer is on its way its card shows that one, and afterwards what another window has chosen', async () => {
  const options = ['Yes', 'No'].map(id => ({ id, label: id }))
  const asked = { requestId: 'two windows', questions: [{ ...question('Lamp'), options }] }
  let fail = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject
    }),
  )
  await show(asked)
  await press('Yes')
  await press('Send')
  const there = keptValue(ownField(answersField('chat', askedIn(asked))), answersShape)
  await act(async () => there.write({ step: 0, chosen: { Lamp: ['No'] }, typed: {}, sent: undefined }))
  const chosen = () => ['Yes', 'No'].filter(name => named(name)?.getAttribute('aria-checked') === 'true')
  expect(chosen()).toEqual(['Yes'])
  await act(async () => fail(new Error('The link is gone.')))
  await stand(NEWS_MS)
  expect(chosen()).toEqual(['No'])
})

test('an answer belongs to the question that was shown, though another comes under the same request', async () => {
  answerQuestion.mockResolvedValue()
  const asked = { ...question('Delete'), prompt: 'Delete the test data?' }
  await show({ requestId: 'same', questions: [asked] })
  await press('Yes')
  await draw({ requestId: 'same', questions: [{ ...asked, prompt: 'Delete all data?' }] })
  expect(named('Yes')?.getAttribute('aria-checked')).toBe('false')
  await press('Yes')
  await press('Send')
  expect(answerQuestion).not.toHaveBeenCalled()
  await stand(STILL_MS)
  await press('Send')
  expect(answerQuestion).toHaveBeenCalledTimes(1)
})

test('what this app cannot ask is answered on the computer, and does not hide what else waits', async () => {
  const unknown = { requestId: 's', title: 'Sign in to the harbour', questions: [] }
  await show({ ...unknown, queue: [unknown, approval('ls')] })
  expect(host.textContent).toContain('Answer on your computer')
  expect(host.textContent).toContain('Sign in to the harbour')
  await press('Next')
  expect(host.textContent).toContain('Run ls?')
})

test('the user can look through all that waits; what was answered leaves the queue', async () => {
  const [one, two, three] = [approval('one'), approval('two'), approval('three')] as const
  await show({ ...one, queue: [one, two, three] })
  expect([isDisabled('Previous'), isDisabled('Next')]).toEqual([true, false])
  await press('Next')
  expect(host.textContent).toContain('2 of 3 waiting')
  expect(host.textContent).toContain('Run two?')
  await show({ ...one, queue: [one, three] })
  expect(host.textContent).toContain('1 of 2 waiting')
  expect(host.textContent).toContain('Run one?')
})

test('a touch keeps a question open that would run out', async () => {
  await show({ requestId: 'r', questions: [question('First')], autoResolveAt: Date.now() + 90_000 })
  expect(host.textContent).toContain('Optional question')
  const touch = () => named('Yes')?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, buttons: 1 }))
  for (let i = 0; i < 2; i++) {
    await act(async () => touch())
    await act(async () => window.dispatchEvent(new MouseEvent('mouseup')))
  }
  expect(keepQuestionOpen).toHaveBeenCalledTimes(1)
})

test('a question with 20,000 answers is there at once', async () => {
  const options = Array.from({ length: 20_000 }, (_, at) => ({ id: `${at}`, label: `Answer ${at}` }))
  const before = process.threadCpuUsage()
  await draw({ requestId: 'q', questions: [{ ...question('Which'), options }] })
  expect(named('Answer 3')).toBeTruthy()
  expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(4000)
})
