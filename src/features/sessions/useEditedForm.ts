// An edited form on the screen: it follows what the computer has, and asks where that has moved on.
import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import type { TextKey } from '@/i18n'
import { optional, record, type Shape, text } from '@/tarn/shapes/shapes'
import { useStableCallback } from '@/ui/useStableCallback'
import { resolveConflicts } from './conflicts'
import type { EditedForm } from './editedForm'
import type { FormEdits } from './formEdits'

/** For `createJsonDraft`. */
export function editsShape<Name extends string>(
  ...names: readonly Name[]
): Shape<FormEdits<Record<Name, string>>> {
  const words = record(Object.fromEntries(names.map(name => [name, optional(text)])))
  return record({ touched: words, from: words }) as Shape<FormEdits<Record<Name, string>>>
}

interface Options<Form> {
  isOpen?: boolean
  /** Null until it is known what the computer has. */
  known: Partial<Form> | null
  /** What people call the fields that are typed. */
  titles: ReadonlyMap<keyof Form, TextKey>
}

/** `shown` lies over what the computer has; `touched` is what it doesn't have yet. */
export function useEditedForm<Form extends object>(
  form: EditedForm<Form>,
  { isOpen = true, known, titles }: Options<Form>,
) {
  const { touched, isSaving, untrimmed } = useSyncExternalStore(form.subscribe, form.snapshot, form.snapshot)
  useLayoutEffect(() => {
    if (known) form.setComputerValues(known)
  }, [form, known])
  const resolveAllConflicts = useStableCallback(() => resolveConflicts(form, known ?? {}, titles))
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
