// @vitest-environment happy-dom
import { act, type ReactNode, useEffect, useImperativeHandle } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ComposerSeamsProvider } from '@/features/composer/api/ComposerSeamsProvider'
import { readInbox } from '@/features/composer/api/composerInbox'
import { createDraftStore, currentComputerFieldDraftKey } from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import {
  type DisplayedQuestion,
  type ObservableWorkspace,
  WorkspaceContext,
} from '@/features/sessions/useWorkspace'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import type { QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { answersDraftFieldName, questionAnswersShape } from '@/tarn/outgoing/quotesAndAnswers'
import type { FadingScrollViewProps } from '@/ui/consent/FadingScrollView'
import { QUESTION_ANSWER_DELAY_MS } from '@/ui/consent/useCanAnswer'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { QuestionCard } from './QuestionCard'
import type { QuestionCardLayout } from './useQuestionCardLayout'
import { createPromptKey, useMoveOrphanedAnswersToDraft } from './useStoredQuestionAnswers'
import { REFUSED_ANSWER_MESSAGE_DELAY_MS } from './useSubmitAnswer'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
vi.mock('expo-router', () => ({ router: {} }))
vi.mock('react-native-safe-area-context', () => ({ useSafeAreaInsets: () => ({ top: 0, bottom: 0 }) }))
const WIDE_REASON = '可以清理，但删除以后无法恢复'
// happy-dom has no layout, so no text is ever cut.
vi.mock('@/ui/text/useTruncatedText', () => ({
  useTruncatedText: (text: string) => ({
    isTruncated: text === WIDE_REASON,
    renderedText: text,
    textProps: {},
  }),
}))
// happy-dom can't scroll either.
const resizeListeners = new Set<() => void>()
const scrollToEnd = vi.fn()
vi.mock('@/ui/consent/FadingScrollView', () => ({
  FadingScrollView: ({ ref, onResize, children }: FadingScrollViewProps) => {
    useImperativeHandle(ref, () => ({ scrollToEnd }) as never)
    useEffect(() => {
      if (!onResize) return
      resizeListeners.add(onResize)
      return () => void resizeListeners.delete(onResize)
    })
    return children
  },
}))
const resize = () =>
  act(async () => {
    for (const notify of resizeListeners) notify()
  })

const layout: Partial<QuestionCardLayout> = {}
vi.mock('./useQuestionCardLayout', async importOriginal => {
  const { useQuestionCardLayout } = await importOriginal<typeof import('./useQuestionCardLayout')>()
  return { useQuestionCardLayout: () => ({ ...useQuestionCardLayout(), ...layout }) }
})

const answerQuestion = vi.fn<(...args: unknown[]) => Promise<void>>()
const keepQuestionOpen = vi.fn(async () => {})
const value = { answerQuestion, keepQuestionOpen, sessions: [], allTarnbots: [], routeProjects: [] }
const workspace = { subscribe: () => () => {}, value: () => value } as unknown as ObservableWorkspace

let host: HTMLElement
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  vi.clearAllMocks()
  clearDialogs()
  vi.useFakeTimers()
  host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
})
// Unmount, or components would keep running after happy-dom is gone.
afterEach(async () => {
  await act(async () => root.unmount())
  vi.useRealTimers()
})

const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
const renderAndWait = async (prompt: Omit<DisplayedQuestion, 'displayId'>, displayId?: number) => {
  await render(prompt, displayId)
  await wait(QUESTION_ANSWER_DELAY_MS)
}
const render = (prompt: Omit<DisplayedQuestion, 'displayId'>, displayId = 1) =>
  act(async () =>
    root.render(
      <WorkspaceContext value={workspace}>
        <QuestionCard conversationId="chat" prompt={{ ...prompt, displayId }} />
      </WorkspaceContext>,
    ),
  )
/** The last match, because a card that is fading out is still in the document. */
const findByLabel = (name: string) => [...host.querySelectorAll<HTMLElement>(`[aria-label="${name}"]`)].at(-1)
const press = (name: string) => act(async () => findByLabel(name)?.click())
const typeInto = (name: string, text: string) =>
  act(async () => {
    const field = findByLabel(name) as HTMLTextAreaElement
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
const isDisabled = (name: string) => findByLabel(name)?.getAttribute('aria-disabled') === 'true'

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

test('the user can decide again if sending failed, but not after the decision has arrived', async () => {
  await renderAndWait(approval('ls'))
  answerQuestion.mockRejectedValueOnce(new Error('Disconnected'))
  await press('Allow once')
  await wait(REFUSED_ANSWER_MESSAGE_DELAY_MS)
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
  ['that another question was asked', new ChangedOnComputerError(), 'Answer not sent'],
])('a user who answers too late is told %s', async (_, reason, title) => {
  let refuse = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = reject
    }),
  )
  await renderAndWait(approval('ls'))
  await press('Allow once')
  await act(async () => refuse(reason))
  await render(approval('pwd'))
  await wait(REFUSED_ANSWER_MESSAGE_DELAY_MS)
  expect(getActiveDialog()?.title).toBe(title)
})

test('a tap meant for one card never answers the card that replaces it', async () => {
  answerQuestion.mockResolvedValue()
  await renderAndWait(approval('npm test'))
  await render(approval('rm -rf ~'))
  await press('Allow once')
  await wait(QUESTION_ANSWER_DELAY_MS / 2)
  await press('Allow once')
  expect(answerQuestion).not.toHaveBeenCalled()
  await wait(QUESTION_ANSWER_DELAY_MS / 2)
  await press('Allow once')
  expect(answerQuestion.mock.calls.map(([, prompt]) => prompt)).toMatchObject([approval('rm -rf ~')])
})

test('a reason that is too wide for the card can be read in the details, even if it has few characters', async () => {
  const path = '/srv/orders.csv'
  const questions = [
    { ...approval(path).questions[0]!, prompt: path, asked: [{ is: 'path' as const, text: path }] },
  ]
  await renderAndWait({ requestId: 'approval:1', reason: '可以清理', questions })
  expect(host.textContent).toContain('可以清理')
  expect(host.textContent).not.toContain('Show details')
  await renderAndWait({ requestId: 'approval:2', reason: WIDE_REASON, questions })
  expect(host.textContent).toContain('Show details')
})

test('if the computer sent only the start of a command, both the card and its details say so', async () => {
  const [question] = approval('rm -r a && cp …').questions
  await renderAndWait({ requestId: 'approval:1', questions: [{ ...question!, isCut: true }] })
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
  const prompt = { requestId: 'r', questions: [question('First'), question('Second')] }
  await renderAndWait(prompt)
  await press('Continue')
  expect(host.textContent).toContain('First?')
  await press('Skip')
  await press('Yes')
  await press('Send')
  expect(answerQuestion).toHaveBeenCalledWith('chat', expect.objectContaining(prompt), {
    kind: 'answered',
    answers: { Second: ['Yes'] },
  })
  expect(isDisabled('Send')).toBe(true)
  expect(findByLabel('Send')?.getAttribute('aria-busy')).toBe('true')
})

test('scrolls to the answer field of a question without options when the keyboard opens', async () => {
  await renderAndWait({ requestId: 'r', questions: [{ ...question('Name'), options: [] }] })
  await resize()
  expect(scrollToEnd).not.toHaveBeenCalled()
  await act(async () => findByLabel('Type your answer')?.focus())
  await resize()
  expect(scrollToEnd).toHaveBeenCalled()
})

function ChatWithoutCard({ prompt }: { prompt: QuestionPrompt | null }) {
  useMoveOrphanedAnswersToDraft('chat', prompt, 'draft')
  return null
}

test('the answer field is not recreated when the keyboard opens or the phone is rotated', async () => {
  const prompt = { requestId: 'q', questions: [{ ...question('a'), options: [] }] }
  layout.isSideBySide = false
  await renderAndWait(prompt)
  const field = findByLabel('Type your answer')
  layout.isSideBySide = true
  await renderAndWait(prompt)
  expect(field).toBeDefined()
  expect(findByLabel('Type your answer')).toBe(field)
  delete layout.isSideBySide
})

test('restores partial answers when the user returns to the chat, and moves their text to the draft when the question is gone', async () => {
  const prompt = { requestId: 'kept', questions: [question('First'), question('Second')] }
  await renderAndWait(prompt)
  await press('Yes')
  await press('Continue')
  await press('Other')
  await typeInto('Type your answer', 'Blue')
  await act(async () => root.render(<ChatWithoutCard prompt={prompt} />))
  await renderAndWait(prompt)
  expect(host.textContent).toContain('2 of 2')
  expect((findByLabel('Type your answer') as HTMLTextAreaElement).value).toBe('Blue')
  await act(async () => root.render(<ChatWithoutCard prompt={null} />))
  expect(outgoingMessageManager.drafts.readDraft('draft')).toBe('Blue')
  await renderAndWait(prompt)
  expect(host.textContent).toContain('1 of 2')
})

test('moves typed text to the draft if somebody else has answered the question', async () => {
  const prompt = { requestId: 'late', questions: [question('Name')], displayId: 1 }
  const chat = (now: DisplayedQuestion | null) =>
    act(async () =>
      root.render(
        <WorkspaceContext value={workspace}>
          <ChatWithoutCard prompt={now} />
          {now && <QuestionCard conversationId="chat" prompt={now} />}
        </WorkspaceContext>,
      ),
    )
  await chat(prompt)
  await wait(QUESTION_ANSWER_DELAY_MS)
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
  await wait(REFUSED_ANSWER_MESSAGE_DELAY_MS)
  expect(getActiveDialog()?.title).toBe('Answered elsewhere')
  expect(outgoingMessageManager.drafts.readDraft('draft')).toContain('Old Tom')
})

test('does not move an answer to the draft while it is being sent, even if the card was touched since', async () => {
  const prompt = { requestId: 'sent', questions: [question('First'), { ...question('Name'), options: [] }] }
  answerQuestion.mockReturnValueOnce(new Promise(() => {}))
  await renderAndWait(prompt)
  await press('Other')
  await typeInto('Type your answer', 'Violet')
  await press('Continue')
  await press('Skip')
  await act(async () => findByLabel('Type your answer')?.focus())
  await act(async () => root.render(<ChatWithoutCard prompt={null} />))
  expect(outgoingMessageManager.drafts.readDraft('draft')).not.toContain('Violet')
})

test('shows the sent answer while it is being sent; if sending fails, shows what another window has chosen', async () => {
  const options = ['Yes', 'No'].map(id => ({ id, label: id }))
  const prompt = { requestId: 'two windows', questions: [{ ...question('Lamp'), options }] }
  let fail = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject
    }),
  )
  await renderAndWait(prompt)
  await press('Yes')
  await press('Send')
  const otherWindowDraft = createDraftStore(
    currentComputerFieldDraftKey(answersDraftFieldName('chat', createPromptKey(prompt))),
    questionAnswersShape,
  )
  await act(async () =>
    otherWindowDraft.write({ step: 0, chosen: { Lamp: ['No'] }, typed: {}, sent: undefined }),
  )
  const chosen = () =>
    ['Yes', 'No'].filter(name => findByLabel(name)?.getAttribute('aria-checked') === 'true')
  expect(chosen()).toEqual(['Yes'])
  await act(async () => fail(new Error('The link is gone.')))
  await wait(REFUSED_ANSWER_MESSAGE_DELAY_MS)
  expect(chosen()).toEqual(['No'])
})

test("if a request's question changes, the previous choice is cleared and the new question can't be answered right away", async () => {
  answerQuestion.mockResolvedValue()
  const deleteQuestion = { ...question('Delete'), prompt: 'Delete the test data?' }
  await renderAndWait({ requestId: 'same', questions: [deleteQuestion] })
  await press('Yes')
  await render({ requestId: 'same', questions: [{ ...deleteQuestion, prompt: 'Delete all data?' }] })
  expect(findByLabel('Yes')?.getAttribute('aria-checked')).toBe('false')
  await press('Yes')
  await press('Send')
  expect(answerQuestion).not.toHaveBeenCalled()
  await wait(QUESTION_ANSWER_DELAY_MS)
  await press('Send')
  expect(answerQuestion).toHaveBeenCalledTimes(1)
})

test("a question that this app can't show is answered on the computer, and doesn't hide other prompts", async () => {
  const unknown = { requestId: 's', title: 'Sign in to the harbour', questions: [] }
  await renderAndWait({ ...unknown, queue: [unknown, approval('ls')] })
  expect(host.textContent).toContain('Answer on your computer')
  expect(host.textContent).toContain('Sign in to the harbour')
  await press('Next')
  expect(host.textContent).toContain('Run ls?')
})

test('the user can step through all waiting prompts, and answered ones leave the queue', async () => {
  const [one, two, three] = [approval('one'), approval('two'), approval('three')] as const
  await renderAndWait({ ...one, queue: [one, two, three] })
  expect([isDisabled('Previous'), isDisabled('Next')]).toEqual([true, false])
  await press('Next')
  expect(host.textContent).toContain('2 of 3 waiting')
  expect(host.textContent).toContain('Run two?')
  await renderAndWait({ ...one, queue: [one, three] })
  expect(host.textContent).toContain('1 of 2 waiting')
  expect(host.textContent).toContain('Run one?')
})

test('an answered prompt stays locked when the user steps away and back, until the computer removes it', async () => {
  const [one, two] = [approval('one'), approval('two')] as const
  const prompt = { ...one, queue: [one, two] }
  let refuse = (_reason: Error) => {}
  answerQuestion.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = reject
    }),
  )
  const stepAwayAndBack = async () => {
    await press('Next')
    await wait(QUESTION_ANSWER_DELAY_MS)
    expect(isDisabled('Deny')).toBe(false)
    await press('Previous')
    await wait(QUESTION_ANSWER_DELAY_MS)
  }
  await renderAndWait(prompt)
  await press('Allow once')
  await stepAwayAndBack()
  expect(isDisabled('Deny')).toBe(true)
  await act(async () => refuse(new Error('Disconnected')))
  await wait(REFUSED_ANSWER_MESSAGE_DELAY_MS)
  expect(isDisabled('Deny')).toBe(false)
  await press('Deny')
  await stepAwayAndBack()
  await press('Allow once')
  expect(answerQuestion).toHaveBeenCalledTimes(2)
  // The agent asks again.
  await renderAndWait({ ...two, queue: [two, approval('three')] })
  await renderAndWait(prompt)
  expect(isDisabled('Allow once')).toBe(false)
  // The agent asks again before the card could show that the first request is gone.
  await press('Allow once')
  expect(isDisabled('Allow once')).toBe(true)
  await renderAndWait(prompt, 2)
  expect(isDisabled('Allow once')).toBe(false)
})

test('a question can be answered in the chat unless an approval is also waiting, and the hint disappears with the question', async () => {
  const renderWith = (card: ReactNode) =>
    act(async () =>
      root.render(
        <WorkspaceContext value={workspace}>
          <ComposerSeamsProvider inboxKey="chat" focusHint="Do this instead">
            {card}
          </ComposerSeamsProvider>
        </WorkspaceContext>,
      ),
    )
  const prompt = { requestId: 'ask', questions: [question('when')], displayId: 1 }
  // A message wouldn't reach an agent that also waits for an approval.
  const queue = [prompt, approval('tests')]
  await renderWith(<QuestionCard conversationId="chat" prompt={{ ...prompt, queue }} />)
  expect(findByLabel('Reply in chat')).toBeUndefined()
  await renderWith(<QuestionCard conversationId="chat" prompt={prompt} />)
  await press('Reply in chat')
  expect(readInbox('chat').hint).toBe('Do this instead')
  await renderWith(null)
  expect(readInbox('chat').hint).toBeNull()
})

test('touching a question that would time out keeps it open', async () => {
  await renderAndWait({ requestId: 'r', questions: [question('First')], autoResolveAt: Date.now() + 90_000 })
  expect(host.textContent).toContain('Optional question')
  const touch = () =>
    findByLabel('Yes')?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, buttons: 1 }))
  for (let i = 0; i < 2; i++) {
    await act(async () => touch())
    await act(async () => window.dispatchEvent(new MouseEvent('mouseup')))
  }
  expect(keepQuestionOpen).toHaveBeenCalledTimes(1)
})

test('a question with 20,000 options appears without delay', async () => {
  const options = Array.from({ length: 20_000 }, (_, at) => ({ id: `${at}`, label: `Answer ${at}` }))
  const before = process.threadCpuUsage()
  await render({ requestId: 'q', questions: [{ ...question('Which'), options }] })
  expect(findByLabel('Answer 3')).toBeTruthy()
  expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(4000)
})
