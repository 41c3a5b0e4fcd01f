import { expect, test } from 'vitest'
import type { PromptQuestion } from '@/tarn/conversation/types'
import {
  buildReply,
  chooseOption,
  clearQuestionAnswer,
  isQuestionAnswered,
  NO_QUESTION_ANSWERS,
  optionsWithCustomAnswer,
  type QuestionAnswers,
  setCustomAnswer,
} from './answers'

const createQuestion = (labels: string[], fields: Partial<PromptQuestion> = {}): PromptQuestion => ({
  id: 'q',
  prompt: '?',
  multiSelect: false,
  allowCustom: true,
  options: labels.map(label => ({ id: label, label })),
  ...fields,
})
const several = { multiSelect: true }

type Step = (answers: QuestionAnswers, question: PromptQuestion) => QuestionAnswers
const pick =
  (id: string): Step =>
  (answers, question) =>
    chooseOption(answers, question, id)
const typeText =
  (text: string): Step =>
  (answers, question) =>
    setCustomAnswer(answers, question, text)

const answered = (answers: string[], custom?: string) => ({
  kind: 'answered',
  answers: { q: answers },
  ...(custom && { custom: { q: custom } }),
})
const skipped = { kind: 'skipped' }

test.each<[string, PromptQuestion, Step[], object]>([
  ['nothing is chosen', createQuestion(['A']), [], skipped],
  ['the last choice counts', createQuestion(['A', 'B']), [pick('A'), pick('B'), pick('B')], answered(['B'])],
  ['other, without words', createQuestion(['A']), [pick('__custom__'), typeText('  ')], skipped],
  [
    'other, in words',
    createQuestion(['A']),
    [pick('A'), pick('__custom__'), typeText(' mine ')],
    answered([], 'mine'),
  ],
  ['words are dropped with other', createQuestion(['A']), [typeText('mine'), pick('A')], answered(['A'])],
  [
    "the agent's own other",
    createQuestion(['A', ' OTHER ']),
    [pick(' OTHER '), typeText('mine')],
    answered([], 'mine'),
  ],
  ['the same in Chinese', createQuestion(['A', '其他']), [pick('其他')], skipped],
  [
    'several and words',
    createQuestion(['A', 'B'], several),
    [pick('A'), typeText('mine')],
    answered(['A'], 'mine'),
  ],
  [
    'several, other taken back',
    createQuestion(['A', 'B'], several),
    [pick('A'), typeText('mine'), pick('__custom__'), pick('B')],
    answered(['A', 'B']),
  ],
  ['nothing but words', createQuestion([]), [typeText('mine')], answered([], 'mine')],
  ['cleared words', createQuestion([]), [typeText('mine'), typeText('')], skipped],
  ['skipped after all', createQuestion(['A']), [pick('A'), clearQuestionAnswer], skipped],
])('%s', (_, question, steps, reply) => {
  const answers = steps.reduce((before, step) => step(before, question), NO_QUESTION_ANSWERS)
  expect(buildReply([question], answers)).toEqual(reply)
  expect(isQuestionAnswered(answers, question)).toBe(reply !== skipped)
})

test('only answered questions are in the reply, whatever an agent calls them', () => {
  const questions = ['__proto__', 'constructor', 'last'].map(id => createQuestion(['A'], { id }))
  const answers = chooseOption(NO_QUESTION_ANSWERS, questions[0]!, 'A')
  const reply = buildReply(questions, answers)
  expect(JSON.stringify(reply)).toBe('{"kind":"answered","answers":{"__proto__":["A"]}}')
})

test('one other is enough', () => {
  const labels = (question: PromptQuestion) =>
    optionsWithCustomAnswer(question, 'Other').map(({ label }) => label)
  expect(labels(createQuestion(['A']))).toEqual(['A', 'Other'])
  expect(labels(createQuestion(['A', 'other']))).toEqual(['A', 'other'])
  expect(labels(createQuestion(['A'], { allowCustom: false }))).toEqual(['A'])
  expect(labels(createQuestion([]))).toEqual([])
})

test('of questions with the same name, the agent hears every answer', () => {
  const first = createQuestion(['Yes', 'No'])
  const second = { ...first, id: 'other', answersTo: 'q' }
  const answers = setCustomAnswer(chooseOption(NO_QUESTION_ANSWERS, first, 'Yes'), second, 'Later')
  expect(buildReply([first, second], answers)).toEqual(answered(['Yes'], 'Later'))
  expect(buildReply([first, second], chooseOption(answers, second, 'No'))).toEqual(answered(['Yes', 'No']))
})
