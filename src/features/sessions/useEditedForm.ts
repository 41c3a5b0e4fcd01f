// An edited form on the screen: it follows what the computer has, and asks where that has moved on.
import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import type { TextKey } from '@/i18n'
import { optional, record, type Shape, text } from '@/tarn/shapes/shapes'
import { useStableCallback } from '@/ui/useStableCallback'
import type { EditedForm } from './editedForm'
import type { Edits } from './edits'
import { untilChosen } from './overtaken'

/** For `keptValue`. */
export function editsShape<Name extends string>(
  ...names: readonly Name[]
): Shape<Edits<Record<Name, string>>> {
  const words = record(Object.fromEntries(names.map(name => [name, optional(text)])))
  return record({ touched: words, from: words }) as Shape<Edits<Record<Name, string>>>
}

interface Shown<Form> {
  isOpen?: boolean
  /** Null until it is known what the computer has. */
  known: Partial<Form> | null
  /** What people call the fields that are typed. */
  titles: ReadonlyMap<keyof Form, TextKey>
}

/** `shown` lies over what the computer has; `touched` is what it doesn't have yet. */
export function useEditedForm<Form extends object>(
  form: EditedForm<Form>,
  { isOpen = true, known, titles }: Shown<Form>,
) {
  const { touched, isSaving, blanks } = useSyncExternalStore(form.subscribe, form.snapshot, form.snapshot)
  useLayoutEffect(() => {
    if (known) form.learn(known)
  }, [form, known])
  const settle = useStableCallback(() => untilChosen(form, known ?? {}, titles))
  useEffect(() => {
    if (isOpen) void settle()
    else form.close()
  }, [isOpen, form, settle])
  return {
    touched,
    shown: { ...blanks, ...touched },
    isSaving,
    save: () => void settle().then(() => form.save()),
  }
}
