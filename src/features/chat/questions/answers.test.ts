/*
 * Checks how a sequence of user actions turns into the reply for the agent. Each row of the table
 * starts from empty answers, applies its steps in order, and compares both the built reply and
 * whether the question counts as answered. The separate tests below cover what a single question
 * can't show: unusual ids, the options offered, and answers combined under one name.
 */
import { expect, test } from 'vitest'
import type { PromptQuestion } from '@/tarn/conversation/conversationTypes'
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

/**
 * Uses each label as the option's id too, so `pick('A')` chooses the option labelled "A". `fields`
 * comes last and can override any default, including the id `q` that `answered` expects.
 */
const createQuestion = (labels: string[], fields: Partial<PromptQuestion> = {}): PromptQuestion => ({
  id: 'q',
  prompt: '?',
  multiSelect: false,
  allowCustom: true,
  options: labels.map(label => ({ id: label, label })),
  ...fields,
})
const several = { multiSelect: true }

/**
 * Has the same signature as `clearQuestionAnswer`, which is why the table can list that function
 * directly as a step.
 */
type Step = (answers: QuestionAnswers, question: PromptQuestion) => QuestionAnswers
const pick =
  (id: string): Step =>
  (answers, question) =>
    chooseOption(answers, question, id)
const typeText =
  (text: string): Step =>
  (answers, question) =>
    setCustomAnswer(answers, question, text)

/**
 * `q` is present even with an empty list, because a question answered only by text still gets an
 * entry in `answers`.
 */
const answered = (answers: string[], custom?: string) => ({
  kind: 'answered',
  answers: { q: answers },
  ...(custom && { custom: { q: custom } }),
})
/**
 * Rows must use this very object, not an equal copy, because the test body compares it by
 * identity.
 */
const skipped = { kind: 'skipped' }

// Steps run from left to right. For example, in a multi-select question, `typeText('mine')` also
// chooses "Other", so a following `pick('__custom__')` toggles it off again and the text stays
// stored but unsent.
test.each<[string, PromptQuestion, Step[], object]>([
  ['without a choice, the question is skipped', createQuestion(['A']), [], skipped],
  [
    'only the last choice counts',
    createQuestion(['A', 'B']),
    [pick('A'), pick('B'), pick('B')],
    answered(['B']),
  ],
  [
    '"Other" without text skips the question',
    createQuestion(['A']),
    [pick('__custom__'), typeText('  ')],
    skipped,
  ],
  [
    '"Other" with text sends only the text',
    createQuestion(['A']),
    [pick('A'), pick('__custom__'), typeText(' mine ')],
    answered([], 'mine'),
  ],
  [
    'the text of "Other" isn\'t sent if another option is chosen',
    createQuestion(['A']),
    [typeText('mine'), pick('A')],
    answered(['A']),
  ],
  [
    'the text of "Other" is still there when "Other" is chosen again',
    createQuestion(['A']),
    [typeText('mine'), pick('A'), pick('__custom__')],
    answered([], 'mine'),
  ],
  [
    'text can belong to an "Other" option of the agent',
    createQuestion(['A', ' OTHER ']),
    [pick(' OTHER '), typeText('mine')],
    answered([], 'mine'),
  ],
  [
    'a Chinese "Other" option of the agent without text skips the question',
    createQuestion(['A', '其他']),
    [pick('其他')],
    skipped,
  ],
  [
    'a multi-select question can combine options and text',
    createQuestion(['A', 'B'], several),
    [pick('A'), typeText('mine')],
    answered(['A'], 'mine'),
  ],
  [
    'the text of a deselected "Other" in a multi-select question isn\'t sent',
    createQuestion(['A', 'B'], several),
    [pick('A'), typeText('mine'), pick('__custom__'), pick('B')],
    answered(['A', 'B']),
  ],
  [
    'the text of a deselected "Other" doesn\'t answer a multi-select question without other choices',
    createQuestion(['A'], several),
    [typeText('mine'), pick('__custom__')],
    skipped,
  ],
  [
    'a question without options takes text only',
    createQuestion([]),
    [typeText('mine')],
    answered([], 'mine'),
  ],
  ['deleting the text skips the question', createQuestion([]), [typeText('mine'), typeText('')], skipped],
  ['skipping a question clears its choice', createQuestion(['A']), [pick('A'), clearQuestionAnswer], skipped],
])('%s', (_, question, steps, reply) => {
  // All rows can share the same starting value, because each step returns new maps instead of
  // changing the old ones.
  const answers = steps.reduce((before, step) => step(before, question), NO_QUESTION_ANSWERS)
  expect(buildReply([question], answers)).toEqual(reply)
  // Ties the two functions together: a question counts as answered exactly when its reply isn't
  // `skipped`.
  expect(isQuestionAnswered(answers, question)).toBe(reply !== skipped)
})

// Ids such as `constructor` exist on every plain object, so looking them up there would find an
// answer that nobody gave.
test('the reply contains only answered questions, even if one has the id "__proto__"', () => {
  const questions = ['__proto__', 'constructor', 'last'].map(id => createQuestion(['A'], { id }))
  const answers = chooseOption(NO_QUESTION_ANSWERS, questions[0]!, 'A')
  const reply = buildReply(questions, answers)
  // Compares the JSON text, because `__proto__: …` in an object literal would set the prototype
  // instead of creating a key.
  expect(JSON.stringify(reply)).toBe('{"kind":"answered","answers":{"__proto__":["A"]}}')
})

test('adds an "Other" option only if the agent offers none', () => {
  const labels = (question: PromptQuestion) =>
    optionsWithCustomAnswer(question, 'Other').map(({ label }) => label)
  expect(labels(createQuestion(['A']))).toEqual(['A', 'Other'])
  expect(labels(createQuestion(['A', 'other']))).toEqual(['A', 'other'])
  expect(labels(createQuestion(['A'], { allowCustom: false }))).toEqual(['A'])
  // Without options, none is added even though a custom answer is allowed. The form shows the text
  // field directly instead.
  expect(labels(createQuestion([]))).toEqual([])
})

test('answers to questions with the same name are sent together', () => {
  const first = createQuestion(['Yes', 'No'])
  // Has its own id, so its choice is stored separately, but `answersTo` files its answer under `q`
  // in the reply.
  const second = { ...first, id: 'other', answersTo: 'q' }
  const answers = setCustomAnswer(chooseOption(NO_QUESTION_ANSWERS, first, 'Yes'), second, 'Later')
  expect(buildReply([first, second], answers)).toEqual(answered(['Yes'], 'Later'))
  // Choosing "No" replaces the custom option of the second question, so "Later" is no longer sent.
  // The list follows the order of the questions.
  expect(buildReply([first, second], chooseOption(answers, second, 'No'))).toEqual(answered(['Yes', 'No']))
})
