import { usePathname } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'
import { t } from '@/i18n'
import { ask, type ConfirmationQuestion, confirmPendingQuestion } from '../dialogs/dialogQueue'

/** Each form's place, whose pages go together. */
const unsavedForms = new Map<object, string | undefined>()

const sectionOf = (path: string) => path.split('/')[1]

/** While something is written in the form, whoever leads the user away from it asks first, too. */
export function useUnsavedInput(hasInput: boolean): void {
  const path = usePathname()
  const addForm = useEffectEvent((form: object) => unsavedForms.set(form, sectionOf(path)))
  useEffect(() => {
    if (!hasInput) return
    const form = {}
    addForm(form)
    return () => {
      unsavedForms.delete(form)
      if (unsavedForms.size === 0) confirmPendingDiscard()
    }
  }, [hasInput])
}

const DISCARD: ConfirmationQuestion = {
  get title() {
    return t('Discard your changes?')
  },
  get confirm() {
    return t('Discard')
  },
  destructive: true,
}

/**
 * What was written has arrived: "Discard" wouldn't be true any more, and whoever is just asked whether the form may go
 * has wanted to leave. False when nobody is.
 */
export const confirmPendingDiscard = (): boolean => confirmPendingQuestion(DISCARD)

/** Whether something would go with the page at this address. */
export function hasUnsavedInputAt(path: string): boolean {
  return [...unsavedForms.values()].includes(sectionOf(path))
}

export const hasUnsavedInput = (): boolean => unsavedForms.size > 0

/** Leads home, above which no page stays: at once, or with the word of who wrote in a form on the way there. */
export async function confirmDiscardThen(navigate: () => void): Promise<void> {
  if (!hasUnsavedInput() || (await confirmDiscard())) navigate()
}

/** Before a form goes: what the user wrote in it only goes with his word. Without an answer, of every open form. */
export const confirmDiscard = async (hasInput = hasUnsavedInput()): Promise<boolean> =>
  !hasInput || ask(DISCARD)
