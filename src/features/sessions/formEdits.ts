// What the user changes of something that the computer has. Every field knows what it began from: what has arrived is
// no change any more, and where the computer has moved on the user chooses. What nobody touched is never sent.
import { structuralEqual } from '@/tarn/structuralEqual'

export interface FormEdits<Form> {
  /** Lies over what the computer has. */
  readonly touched: Partial<Form>
  /** What the computer had there when that was begun. */
  readonly from: Partial<Form>
}

export const NO_FORM_EDITS = { touched: {}, from: {} } as const

export const fieldNamesOf = <Form extends object>(form: Partial<Form>) => Object.keys(form) as (keyof Form)[]

export function removeFields<Form extends object>(
  { touched, from }: FormEdits<Form>,
  shouldRemove: (field: keyof Form) => boolean,
): FormEdits<Form> {
  const left = (some: Partial<Form>): Partial<Form> =>
    Object.fromEntries(
      Object.entries(some).filter(([field]) => !shouldRemove(field as keyof Form)),
    ) as Partial<Form>
  return { touched: left(touched), from: left(from) }
}

/** Whoever chooses anew has seen what the computer has by now; a text goes on from where it was begun. */
export function addEdits<Form extends object>(
  { touched, from }: FormEdits<Form>,
  fields: Partial<Form>,
  known: Partial<Form>,
  isTyped: (field: keyof Form) => boolean,
): FormEdits<Form> {
  const begun = fieldNamesOf(fields).filter(field => !(field in from && isTyped(field)))
  return {
    touched: { ...touched, ...fields },
    from: { ...from, ...Object.fromEntries(begun.map(field => [field, known[field]])) },
  }
}

/** The computer has what was `sent`: what was changed again meanwhile began from there. */
export const rebaseFormEdits = <Form extends object>(
  { touched, from }: FormEdits<Form>,
  sent: Partial<Form>,
): FormEdits<Form> => ({
  touched,
  from: { ...from, ...removeFields({ touched: sent, from: {} }, field => !(field in touched)).touched },
})

/** How what was typed stands to what the computer has now. */
type EditStatus = 'same' | 'open' | 'overtaken'

export function fieldEditStatus(ownValue: unknown, baseValue: unknown, computerValue: unknown): EditStatus {
  // Texts lose the blanks around them on their way.
  const isSame =
    typeof ownValue === 'string' && typeof computerValue === 'string'
      ? ownValue.trim() === computerValue.trim()
      : structuralEqual(ownValue, computerValue)
  if (isSame) return 'same'
  return structuralEqual(baseValue, computerValue) ? 'open' : 'overtaken'
}

/** What was touched and has become something else at the computer since. */
export const fieldsWithConflicts = <Form extends object>(
  { touched, from }: FormEdits<Form>,
  known: Partial<Form>,
): (keyof Form)[] =>
  fieldNamesOf(touched).filter(
    field => field in known && fieldEditStatus(touched[field], from[field], known[field]) === 'overtaken',
  )

/** Without what the computer has the same. */
export const removeSavedEdits = <Form extends object>(
  edits: FormEdits<Form>,
  known: Partial<Form>,
): FormEdits<Form> =>
  removeFields(
    edits,
    field => fieldEditStatus(edits.touched[field], edits.from[field], known[field]) === 'same',
  )

/** The user has chosen: his own, or what the computer has. */
export const resolveEditConflict = <Form extends object>(
  edits: FormEdits<Form>,
  known: Partial<Form>,
  field: keyof Form,
  keepOwn: boolean,
): FormEdits<Form> =>
  keepOwn
    ? { ...edits, from: { ...edits.from, [field]: known[field] } }
    : removeFields(edits, each => each === field)
