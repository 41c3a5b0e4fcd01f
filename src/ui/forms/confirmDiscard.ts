import { usePathname } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'
import { t } from '@/i18n'
import { acceptDialogIfOpen, ask, type ConfirmationQuestion } from '../dialogs/dialogQueue'

/**
 * The open forms with unsaved input, and the section of the app that each belongs to. All pages of a section are closed
 * together.
 */
const unsavedForms = new Map<object, string | undefined>()

const sectionOf = (path: string) => path.split('/')[1]

/** Call this in a form. While `shouldConfirmDiscard` is true, the user is asked before the app leaves the form. */
export function useUnsavedInput(shouldConfirmDiscard: boolean): void {
  const path = usePathname()
  const addForm = useEffectEvent((form: object) => unsavedForms.set(form, sectionOf(path)))
  useEffect(() => {
    if (!shouldConfirmDiscard) return
    const form = {}
    addForm(form)
    return () => {
      unsavedForms.delete(form)
      if (unsavedForms.size === 0) acceptDiscardDialogIfOpen()
    }
  }, [shouldConfirmDiscard])
}

/**
 * Always the same object, so that `acceptDialogIfOpen` finds its dialog. The texts are translated on each read, so that
 * they follow the language.
 */
const DISCARD_QUESTION: ConfirmationQuestion = {
  get title() {
    return t('Discard your changes?')
  },
  get confirm() {
    return t('Discard')
  },
  destructive: true,
}

/**
 * Called when no unsaved input is left, for example because it was saved. If the user is being asked whether to discard
 * the input, this answers yes. Returns false if there is no such question.
 */
export const acceptDiscardDialogIfOpen = (): boolean => acceptDialogIfOpen(DISCARD_QUESTION)

/** Whether leaving the page at this path would discard any input. */
export function hasUnsavedInputAt(pathname: string): boolean {
  return [...unsavedForms.values()].includes(sectionOf(pathname))
}

export const hasUnsavedInput = (): boolean => unsavedForms.size > 0

/**
 * Calls `navigate`, which closes all other pages. If a form has unsaved input, the user has to agree first. Otherwise,
 * calls `onDeclined`.
 */
export async function confirmDiscardThen(navigate: () => void, onDeclined?: () => void): Promise<void> {
  if (!hasUnsavedInput() || (await confirmDiscard())) navigate()
  else onDeclined?.()
}

/**
 * Asks the user before unsaved input is discarded. Resolves to true if there is none, or if the user agrees. By
 * default, this checks all open forms.
 */
export const confirmDiscard = async (shouldConfirmDiscard = hasUnsavedInput()): Promise<boolean> =>
  !shouldConfirmDiscard || ask(DISCARD_QUESTION)
