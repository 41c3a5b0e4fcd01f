// What the user has answered so far to the questions of an agent, and the reply that it makes.

import { onlyVisible } from '@/i18n/visibleText'
import type { QuestionReply } from '@/tarn/adapter/records'
import type { PromptOption, PromptQuestion } from '@/tarn/conversation/types'

/** The choice to answer in one's own words, where the agent offers none of its own. */
export const CUSTOM_OPTION_ID = '__custom__'

export interface Answers {
  /** Question id to the ids of the chosen options. */
  readonly chosen: ReadonlyMap<string, readonly string[]>
  /** Question id to what was typed. */
  readonly typed: ReadonlyMap<string, string>
}

export const NO_ANSWERS: Answers = { chosen: new Map(), typed: new Map() }

/** Agents speak the user's language, whichever the app is in. */
const OTHER = /^(?:other|其他|其它)$/i

const isOther = ({ id, label }: PromptOption) => id === CUSTOM_OPTION_ID || OTHER.test(label.trim())

/** The id that stands for the user's own words. */
export function customIdOf({ options }: PromptQuestion): string {
  return options.find(isOther)?.id ?? CUSTOM_OPTION_ID
}

function isCustom(question: PromptQuestion, optionId: string): boolean {
  return optionId === CUSTOM_OPTION_ID || optionId === customIdOf(question)
}

/** With a last one for the user's own words where they are welcome; `label` names it. */
export function offeredOptions(question: PromptQuestion, label: string): readonly PromptOption[] {
  const { options, allowCustom } = question
  if (options.length === 0 || !allowCustom || options.some(isOther)) return options
  return [...options, { id: CUSTOM_OPTION_ID, label }]
}

const chosenFor = ({ chosen }: Answers, { id }: PromptQuestion) => chosen.get(id) ?? []
const typedFor = ({ typed }: Answers, { id }: PromptQuestion) => onlyVisible(typed.get(id) ?? '').trim()

export function isChosen(answers: Answers, question: PromptQuestion, optionId: string): boolean {
  return chosenFor(answers, question).includes(optionId)
}

export function answersInOwnWords(answers: Answers, question: PromptQuestion): boolean {
  return chosenFor(answers, question).some(id => isCustom(question, id))
}

export function choose(answers: Answers, question: PromptQuestion, optionId: string): Answers {
  const before = chosenFor(answers, question)
  const chosen = question.multiSelect ? toggled(question, before, optionId) : [optionId]
  const next = { ...answers, chosen: new Map(answers.chosen).set(question.id, chosen) }
  return answersInOwnWords(next, question) ? next : { ...next, typed: without(answers.typed, question.id) }
}

function toggled(question: PromptQuestion, chosen: readonly string[], optionId: string): string[] {
  if (chosen.includes(optionId)) return chosen.filter(id => id !== optionId)
  const others = isCustom(question, optionId) ? chosen.filter(id => !isCustom(question, id)) : chosen
  return [...others, optionId]
}

/** Typing chooses the user's own words as well. */
export function type(answers: Answers, question: PromptQuestion, text: string): Answers {
  const others = question.multiSelect
    ? chosenFor(answers, question).filter(id => !isCustom(question, id))
    : []
  return {
    chosen: new Map(answers.chosen).set(question.id, [...others, customIdOf(question)]),
    typed: new Map(answers.typed).set(question.id, text),
  }
}

export function skip({ chosen, typed }: Answers, { id }: PromptQuestion): Answers {
  return { chosen: without(chosen, id), typed: without(typed, id) }
}

function without<Value>(map: ReadonlyMap<string, Value>, id: string): ReadonlyMap<string, Value> {
  return new Map([...map].filter(([key]) => key !== id))
}

/** Whether what is chosen and typed answers the question. */
export function isAnswered(answers: Answers, question: PromptQuestion): boolean {
  const chosen = chosenFor(answers, question)
  const typed = typedFor(answers, question)
  if (chosen.length === 0) return question.allowCustom && typed !== ''
  if (chosen.length > 1 && !question.multiSelect) return false
  return typed !== '' || !answersInOwnWords(answers, question)
}

/** Questions without an answer are left out of it; without any, the user skipped them all. */
export function buildReply(questions: readonly PromptQuestion[], answers: Answers): QuestionReply {
  const answered = questions.filter(question => isAnswered(answers, question))
  if (answered.length === 0) return { kind: 'skipped' }
  const chosen = byName(answered, question =>
    chosenFor(answers, question).filter(id => !isCustom(question, id)),
  )
  const typed = byName(answered, question => {
    const words = typedFor(answers, question)
    const counts = answersInOwnWords(answers, question) || chosenFor(answers, question).length === 0
    return words && counts ? [words] : []
  })
  const custom = typed.flatMap(([name, words]) => (words.length > 0 ? [[name, words.join('\n')]] : []))
  return {
    kind: 'answered',
    answers: Object.fromEntries(chosen),
    ...(custom.length > 0 && { custom: Object.fromEntries(custom) }),
  }
}

/** An agent may call several questions the same: it hears all answers to them. */
function byName(questions: readonly PromptQuestion[], answersTo: (question: PromptQuestion) => string[]) {
  const answers = new Map<string, string[]>()
  for (const question of questions) {
    const name = question.answersTo ?? question.id
    answers.set(name, [...(answers.get(name) ?? []), ...answersTo(question)])
  }
  return [...answers]
}
