import { expect, test } from 'vitest'
import type { PromptQuestion } from '@/tarn/conversation/types'
import {
  type Answers,
  buildReply,
  choose,
  isAnswered,
  NO_ANSWERS,
  offeredOptions,
  skip,
  type,
} from './answers'

const ask = (labels: string[], fields: Partial<PromptQuestion> = {}): PromptQuestion => ({
  id: 'q',
  prompt: '?',
  multiSelect: false,
  allowCustom: true,
  options: labels.map(label => ({ id: label, label })),
  ...fields,
})
const several = { multiSelect: true }

type Step = (answers: Answers, question: PromptQuestion) => Answers
const pick =
  (id: string): Step =>
  (answers, question) =>
    choose(answers, question, id)
const write =
  (text: string): Step =>
  (answers, question) =>
    type(answers, question, text)

const answered = (answers: string[], custom?: string) => ({
  kind: 'answered',
  answers: { q: answers },
  ...(custom && { custom: { q: custom } }),
})
const skipped = { kind: 'skipped' }

test.each<[string, PromptQuestion, Step[], object]>([
  ['nothing is chosen', ask(['A']), [], skipped],
  ['the last choice counts', ask(['A', 'B']), [pick('A'), pick('B'), pick('B')], answered(['B'])],
  ['other, without words', ask(['A']), [pick('__custom__'), write('  ')], skipped],
  ['other, in words', ask(['A']), [pick('A'), pick('__custom__'), write(' mine ')], answered([], 'mine')],
  ['words are dropped with other', ask(['A']), [write('mine'), pick('A')], answered(['A'])],
  ["the agent's own other", ask(['A', ' OTHER ']), [pick(' OTHER '), write('mine')], answered([], 'mine')],
  ['the same in Chinese', ask(['A', '其他']), [pick('其他')], skipped],
  ['several and words', ask(['A', 'B'], several), [pick('A'), write('mine')], answered(['A'], 'mine')],
  [
    'several, other taken back',
    ask(['A', 'B'], several),
    [pick('A'), write('mine'), pick('__custom__'), pick('B')],
    answered(['A', 'B']),
  ],
  ['nothing but words', ask([]), [write('mine')], answered([], 'mine')],
  ['cleared words', ask([]), [write('mine'), write('')], skipped],
  ['skipped after all', ask(['A']), [pick('A'), skip], skipped],
])('%s', (_, question, steps, reply) => {
  const answers = steps.reduce((before, step) => step(before, question), NO_ANSWERS)
  expect(buildReply([question], answers)).toEqual(reply)
  expect(isAnswered(answers, question)).toBe(reply !== skipped)
})

test('only answered questions are in the reply, whatever an agent calls them', () => {
  const questions = ['__proto__', 'constructor', 'last'].map(id => ask(['A'], { id }))
  const answers = choose(NO_ANSWERS, questions[0]!, 'A')
  const reply = buildReply(questions, answers)
  expect(JSON.stringify(reply)).toBe('{"kind":"answered","answers":{"__proto__":["A"]}}')
})

test('one other is enough', () => {
  const labels = (question: PromptQuestion) => offeredOptions(question, 'Other').map(({ label }) => label)
  expect(labels(ask(['A']))).toEqual(['A', 'Other'])
  expect(labels(ask(['A', 'other']))).toEqual(['A', 'other'])
  expect(labels(ask(['A'], { allowCustom: false }))).toEqual(['A'])
  expect(labels(ask([]))).toEqual([])
})

test('of questions with the same name, the agent hears every answer', () => {
  const first = ask(['Yes', 'No'])
  const second = { ...first, id: 'other', answersTo: 'q' }
  const answers = type(choose(NO_ANSWERS, first, 'Yes'), second, 'Later')
  expect(buildReply([first, second], answers)).toEqual(answered(['Yes'], 'Later'))
  expect(buildReply([first, second], choose(answers, second, 'No'))).toEqual(answered(['Yes', 'No']))
})
