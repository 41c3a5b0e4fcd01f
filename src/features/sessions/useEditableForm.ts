// Connects an `EditableFormStore` to a screen: passes the computer's values to the form, and asks the user about
// conflicts.
import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import type { TextKey } from '@/i18n'
import { optional, record, type ShapeValidator, text } from '@/tarn/shapes/shapes'
import { useStableCallback } from '@/ui/useStableCallback'
import type { EditableFormStore } from './editableFormStore'
import type { FormEdits } from './formEdits'
import { resolveConflicts } from './textConflicts'

/** Shape of the text edits that `createDraftStore` stores. */
export function editsShape<Name extends string>(
  ...names: readonly Name[]
): ShapeValidator<FormEdits<Record<Name, string>>> {
  const textFieldsShape = record(Object.fromEntries(names.map(name => [name, optional(text)])))
  return record({ touched: textFieldsShape, from: textFieldsShape }) as ShapeValidator<
    FormEdits<Record<Name, string>>
  >
}

interface Options<Form> {
  isOpen?: boolean
  /** The computer's values. Null until they are loaded. */
  savedValues: Partial<Form> | null
  /** Labels of the text fields. */
  titles: ReadonlyMap<keyof Form, TextKey>
}

/**
 * Returns the values that the user has edited. `shown` are displayed instead of the computer's values, and `touched`
 * aren't saved yet.
 */
export function useEditableForm<Form extends object>(
  form: EditableFormStore<Form>,
  { isOpen = true, savedValues, titles }: Options<Form>,
) {
  const { touched, isSaving, untrimmed } = useSyncExternalStore(form.subscribe, form.snapshot, form.snapshot)
  useLayoutEffect(() => {
    if (savedValues) form.setSavedValues(savedValues)
  }, [form, savedValues])
  const resolveAllConflicts = useStableCallback(() => resolveConflicts(form, savedValues ?? {}, titles))
  useEffect(() => {
    if (isOpen) void resolveAllConflicts()
    else form.close()
  }, [isOpen, form, resolveAllConflicts])
  return {
    touched,
    shown: { ...untrimmed, ...touched },
    isSaving,
    save: () => void resolveAllConflicts().then(() => form.save()),
  }
}
