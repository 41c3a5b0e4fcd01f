// The user's edits to values on the computer. Each edit is stored with the value from which the user started, to detect
// whether the computer's value has changed since.
import { structuralEqual } from '@/tarn/structuralEqual'

export interface FormEdits<Form> {
  /** The user's values, displayed instead of the computer's. */
  readonly touched: Partial<Form>
  /** The computer's values when the edits began. */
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

/**
 * Adds edits, each with the computer's value on which it is based. For typed text, this is the value from when the user
 * began to type, otherwise the current one.
 */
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

/**
 * Call once the computer has saved `sent`. Fields that were edited again meanwhile are then based on the saved values.
 */
export const rebaseFormEdits = <Form extends object>(
  { touched, from }: FormEdits<Form>,
  sent: Partial<Form>,
): FormEdits<Form> => ({
  touched,
  from: { ...from, ...removeFields({ touched: sent, from: {} }, field => !(field in touched)).touched },
})

/**
 * Compares an edit with the computer's current value. "same": already saved. "open": not saved yet. "overtaken": the
 * computer's value has changed since the edit began.
 */
type EditStatus = 'same' | 'open' | 'overtaken'

export function fieldEditStatus(ownValue: unknown, baseValue: unknown, computerValue: unknown): EditStatus {
  // The computer removes spaces at both ends of a text.
  const isSame =
    typeof ownValue === 'string' && typeof computerValue === 'string'
      ? ownValue.trim() === computerValue.trim()
      : structuralEqual(ownValue, computerValue)
  if (isSame) return 'same'
  return structuralEqual(baseValue, computerValue) ? 'open' : 'overtaken'
}

/** Edited fields whose value has changed on the computer since the edit began. */
export const fieldsWithConflicts = <Form extends object>(
  { touched, from }: FormEdits<Form>,
  known: Partial<Form>,
): (keyof Form)[] =>
  fieldNamesOf(touched).filter(
    field => field in known && fieldEditStatus(touched[field], from[field], known[field]) === 'overtaken',
  )

/** Removes edits that match the computer's values. */
export const removeSavedEdits = <Form extends object>(
  edits: FormEdits<Form>,
  known: Partial<Form>,
): FormEdits<Form> =>
  removeFields(
    edits,
    field => fieldEditStatus(edits.touched[field], edits.from[field], known[field]) === 'same',
  )

/** Resolves a conflict with the user's choice: their own value, or the computer's. */
export const resolveEditConflict = <Form extends object>(
  edits: FormEdits<Form>,
  known: Partial<Form>,
  field: keyof Form,
  keepOwn: boolean,
): FormEdits<Form> =>
  keepOwn
    ? { ...edits, from: { ...edits.from, [field]: known[field] } }
    : removeFields(edits, each => each === field)
