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
  const filterFields = (fields: Partial<Form>): Partial<Form> =>
    Object.fromEntries(
      Object.entries(fields).filter(([field]) => !shouldRemove(field as keyof Form)),
    ) as Partial<Form>
  return { touched: filterFields(touched), from: filterFields(from) }
}

/**
 * Adds edits, each with the computer's value on which it is based. For typed text, this is the value from when the user
 * began to type, otherwise the current one.
 */
export function addEdits<Form extends object>(
  { touched, from }: FormEdits<Form>,
  fields: Partial<Form>,
  savedValues: Partial<Form>,
  isTyped: (field: keyof Form) => boolean,
): FormEdits<Form> {
  const fieldsWithNewBase = fieldNamesOf(fields).filter(field => !(field in from && isTyped(field)))
  return {
    touched: { ...touched, ...fields },
    from: { ...from, ...Object.fromEntries(fieldsWithNewBase.map(field => [field, savedValues[field]])) },
  }
}

/**
 * Call once the computer has saved `savedFields`. Fields that were edited again meanwhile are then based on the saved
 * values.
 */
export const rebaseFormEdits = <Form extends object>(
  { touched, from }: FormEdits<Form>,
  savedFields: Partial<Form>,
): FormEdits<Form> => ({
  touched,
  from: {
    ...from,
    ...removeFields({ touched: savedFields, from: {} }, field => !(field in touched)).touched,
  },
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
  savedValues: Partial<Form>,
): (keyof Form)[] =>
  fieldNamesOf(touched).filter(
    field =>
      field in savedValues &&
      fieldEditStatus(touched[field], from[field], savedValues[field]) === 'overtaken',
  )

/** Removes edits that match the computer's values. */
export const removeAlreadySavedEdits = <Form extends object>(
  edits: FormEdits<Form>,
  savedValues: Partial<Form>,
): FormEdits<Form> =>
  removeFields(
    edits,
    field => fieldEditStatus(edits.touched[field], edits.from[field], savedValues[field]) === 'same',
  )

/** Resolves a conflict with the user's choice: their own value, or the computer's. */
export const resolveEditConflict = <Form extends object>(
  edits: FormEdits<Form>,
  savedValues: Partial<Form>,
  field: keyof Form,
  keepOwn: boolean,
): FormEdits<Form> =>
  keepOwn
    ? { ...edits, from: { ...edits.from, [field]: savedValues[field] } }
    : removeFields(edits, each => each === field)
