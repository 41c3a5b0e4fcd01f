// What the user changes of something that the computer has. Every field knows what it began from: what has arrived is
// no change any more, and where the computer has moved on the user chooses. What nobody touched is never sent.
import { structuralEqual } from '@/tarn/structuralEqual'

export interface Edits<Form> {
  /** Lies over what the computer has. */
  readonly touched: Partial<Form>
  /** What the computer had there when that was begun. */
  readonly from: Partial<Form>
}

export const NO_EDITS = { touched: {}, from: {} } as const

export const fieldsOf = <Form extends object>(some: Partial<Form>) => Object.keys(some) as (keyof Form)[]

export function without<Form extends object>(
  { touched, from }: Edits<Form>,
  isGone: (field: keyof Form) => boolean,
): Edits<Form> {
  const left = (some: Partial<Form>): Partial<Form> =>
    Object.fromEntries(
      Object.entries(some).filter(([field]) => !isGone(field as keyof Form)),
    ) as Partial<Form>
  return { touched: left(touched), from: left(from) }
}

/** Whoever chooses anew has seen what the computer has by now; a text goes on from where it was begun. */
export function edited<Form extends object>(
  { touched, from }: Edits<Form>,
  fields: Partial<Form>,
  known: Partial<Form>,
  isTyped: (field: keyof Form) => boolean,
): Edits<Form> {
  const begun = fieldsOf(fields).filter(field => !(field in from && isTyped(field)))
  return {
    touched: { ...touched, ...fields },
    from: { ...from, ...Object.fromEntries(begun.map(field => [field, known[field]])) },
  }
}

/** The computer has what was `sent`: what was changed again meanwhile began from there. */
export const arrived = <Form extends object>(
  { touched, from }: Edits<Form>,
  sent: Partial<Form>,
): Edits<Form> => ({
  touched,
  from: { ...from, ...without({ touched: sent, from: {} }, field => !(field in touched)).touched },
})

/** How what was typed stands to what the computer has now. */
type Standing = 'same' | 'open' | 'overtaken'

export function standingOf(typed: unknown, from: unknown, known: unknown): Standing {
  // Texts lose the blanks around them on their way.
  const isSame =
    typeof typed === 'string' && typeof known === 'string'
      ? typed.trim() === known.trim()
      : structuralEqual(typed, known)
  if (isSame) return 'same'
  return structuralEqual(from, known) ? 'open' : 'overtaken'
}

/** What was touched and has become something else at the computer since. */
export const overtaken = <Form extends object>(
  { touched, from }: Edits<Form>,
  known: Partial<Form>,
): (keyof Form)[] =>
  fieldsOf(touched).filter(
    field => field in known && standingOf(touched[field], from[field], known[field]) === 'overtaken',
  )

/** Without what the computer has the same. */
export const unlessKnown = <Form extends object>(edits: Edits<Form>, known: Partial<Form>): Edits<Form> =>
  without(edits, field => standingOf(edits.touched[field], edits.from[field], known[field]) === 'same')

/** The user has chosen: his own, or what the computer has. */
export const chosen = <Form extends object>(
  edits: Edits<Form>,
  known: Partial<Form>,
  field: keyof Form,
  isOwn: boolean,
): Edits<Form> =>
  isOwn
    ? { ...edits, from: { ...edits.from, [field]: known[field] } }
    : without(edits, each => each === field)
