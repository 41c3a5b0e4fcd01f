// The answers that the user has given so far to an agent's questions, and the reply built from them.

import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import type { QuestionReply } from '@/tarn/adapter/workspaceCatalog'
import type { PromptOption, PromptQuestion } from '@/tarn/conversation/conversationTypes'

/** Id of the "Other" option that the app adds if the agent offers none. */
export const CUSTOM_OPTION_ID = '__custom__'

export interface QuestionAnswers {
  /** Ids of the chosen options, by question id. */
  readonly chosen: ReadonlyMap<string, readonly string[]>
  /** Typed text, by question id. It is kept while "Other" isn't chosen, but only sent if "Other" is. */
  readonly typed: ReadonlyMap<string, string>
}

export const NO_QUESTION_ANSWERS: QuestionAnswers = { chosen: new Map(), typed: new Map() }

/**
 * Matches "Other" in English and Chinese. Agents write in the user's language, which may differ from the language of
 * the app.
 */
const OTHER_LABEL = /^(?:other|其他|其它)$/i

const isOtherOption = ({ id, label }: PromptOption) =>
  id === CUSTOM_OPTION_ID || OTHER_LABEL.test(label.trim())

/** Returns the id of the "Other" option, which stands for a custom answer. */
export function findCustomAnswerOptionId({ options }: PromptQuestion): string {
  return options.find(isOtherOption)?.id ?? CUSTOM_OPTION_ID
}

function isCustomOption(question: PromptQuestion, optionId: string): boolean {
  return optionId === CUSTOM_OPTION_ID || optionId === findCustomAnswerOptionId(question)
}

/**
 * Returns the options to show. Adds an option called `label` if the question allows a custom answer and the agent
 * offers no "Other".
 */
export function optionsWithCustomAnswer(question: PromptQuestion, label: string): readonly PromptOption[] {
  const { options, allowCustom } = question
  if (options.length === 0 || !allowCustom || options.some(isOtherOption)) return options
  return [...options, { id: CUSTOM_OPTION_ID, label }]
}

const chosenIdsFor = ({ chosen }: QuestionAnswers, { id }: PromptQuestion) => chosen.get(id) ?? []
const typedTextFor = ({ typed }: QuestionAnswers, { id }: PromptQuestion) =>
  removeInvisibleCharacters(typed.get(id) ?? '').trim()

export function isOptionChosen(
  answers: QuestionAnswers,
  question: PromptQuestion,
  optionId: string,
): boolean {
  return chosenIdsFor(answers, question).includes(optionId)
}

export function hasCustomAnswer(answers: QuestionAnswers, question: PromptQuestion): boolean {
  return chosenIdsFor(answers, question).some(id => isCustomOption(question, id))
}

export function chooseOption(
  answers: QuestionAnswers,
  question: PromptQuestion,
  optionId: string,
): QuestionAnswers {
  const before = chosenIdsFor(answers, question)
  const chosen = question.multiSelect ? toggleOption(question, before, optionId) : [optionId]
  return { ...answers, chosen: new Map(answers.chosen).set(question.id, chosen) }
}

function toggleOption(question: PromptQuestion, chosen: readonly string[], optionId: string): string[] {
  if (chosen.includes(optionId)) return chosen.filter(id => id !== optionId)
  const otherIds = isCustomOption(question, optionId)
    ? chosen.filter(id => !isCustomOption(question, id))
    : chosen
  return [...otherIds, optionId]
}

/** Stores the typed text, and chooses the option for a custom answer. */
export function setCustomAnswer(
  answers: QuestionAnswers,
  question: PromptQuestion,
  text: string,
): QuestionAnswers {
  const otherIds = question.multiSelect
    ? chosenIdsFor(answers, question).filter(id => !isCustomOption(question, id))
    : []
  return {
    chosen: new Map(answers.chosen).set(question.id, [...otherIds, findCustomAnswerOptionId(question)]),
    typed: new Map(answers.typed).set(question.id, text),
  }
}

export function clearQuestionAnswer(
  { chosen, typed }: QuestionAnswers,
  { id }: PromptQuestion,
): QuestionAnswers {
  return { chosen: withoutKey(chosen, id), typed: withoutKey(typed, id) }
}

function withoutKey<Value>(map: ReadonlyMap<string, Value>, id: string): ReadonlyMap<string, Value> {
  return new Map([...map].filter(([key]) => key !== id))
}

/** Returns whether the question has an answer. "Other" counts only if the user has typed something. */
export function isQuestionAnswered(answers: QuestionAnswers, question: PromptQuestion): boolean {
  const chosen = chosenIdsFor(answers, question)
  if (chosen.length === 0 || (chosen.length > 1 && !question.multiSelect)) return false
  return !hasCustomAnswer(answers, question) || typedTextFor(answers, question) !== ''
}

/**
 * Builds the reply from all answered questions. If no question is answered, the reply says that the user skipped them.
 */
export function buildReply(questions: readonly PromptQuestion[], answers: QuestionAnswers): QuestionReply {
  const answeredQuestions = questions.filter(question => isQuestionAnswered(answers, question))
  if (answeredQuestions.length === 0) return { kind: 'skipped' }
  const chosen = answersByName(answeredQuestions, question =>
    chosenIdsFor(answers, question).filter(id => !isCustomOption(question, id)),
  )
  const typed = answersByName(answeredQuestions, question => {
    const text = typedTextFor(answers, question)
    return text && hasCustomAnswer(answers, question) ? [text] : []
  })
  const custom = typed.flatMap(([name, text]) => (text.length > 0 ? [[name, text.join('\n')]] : []))
  return {
    kind: 'answered',
    answers: Object.fromEntries(chosen),
    ...(custom.length > 0 && { custom: Object.fromEntries(custom) }),
  }
}

/**
 * Groups the answers by the name that the agent gave to their question. Answers to questions with the same name are
 * combined in one list.
 */
function answersByName(
  questions: readonly PromptQuestion[],
  answersOf: (question: PromptQuestion) => string[],
) {
  const answers = new Map<string, string[]>()
  for (const question of questions) {
    const name = question.answersTo ?? question.id
    answers.set(name, [...(answers.get(name) ?? []), ...answersOf(question)])
  }
  return [...answers]
}
