// Drafts of forms, and of texts on the computer that the user is editing. They are stored like the drafts of single
// fields.
import { use, useEffect, useMemo, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { languageRemountKey } from '@/i18n'
import { currentBrowserWindow } from '@/platform/currentBrowserWindow'
import { readJson, record, type ShapeValidator, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import {
  createDraftStore,
  currentComputerFieldDraftKey,
  type DraftStore,
  saveFieldDraft,
  useDraftText,
  useFieldDraftKey,
} from './fieldDrafts'

/** Shape of an edited text. `hash` identifies the version on which the text is based. */
export const versionedTextShape = record({ text, hash: text })
export type VersionedText = ShapeValue<typeof versionedTextShape>

/** Draft of a text that the user has changed and the computer hasn't saved yet. */
export function createTextDraftStore(...ownerIdAndPath: readonly string[]): DraftStore<VersionedText> {
  return createDraftStore(
    currentComputerFieldDraftKey(`text:${ownerIdAndPath.join(':')}`),
    versionedTextShape,
  )
}

/**
 * Stored draft of a form. `initialForm` has the initial values of all fields. `removeSent` clears the form, unless the
 * user has changed it since it was sent.
 */
export function useFormDraft<Form extends object>(
  formName: string,
  shape: ShapeValidator<Partial<Form>>,
  initialForm: Form,
) {
  const key = useFieldDraftKey(formName)
  const text = useDraftText(key)
  const draftStore = useMemo(() => createDraftStore(key, shape), [key, shape])
  const form = useMemo(
    (): Form => ({ ...initialForm, ...readJson(shape, text || null, 'kept form') }),
    [text, shape, initialForm],
  )
  const currentForm = (): Form => ({ ...initialForm, ...draftStore.read() })
  return {
    form,
    change(changes: Partial<Form>) {
      const next = { ...currentForm(), ...changes }
      draftStore.write(structuralEqual(next, initialForm) ? null : next)
    },
    removeSent(sentForm: Form) {
      if (structuralEqual(currentForm(), sentForm)) draftStore.write(null)
    },
  }
}

/**
 * Draft of a form that is empty whenever it opens. It survives a restart of the app, but is deleted when the form
 * closes. The value is null until the user enters something.
 */
export function useDraftWhileOpen<Value>(formName: string, shape: ShapeValidator<Value>, isOpen = true) {
  const connectionStore = use(ConnectionContext)
  const key = useFieldDraftKey(`${formName}:${currentBrowserWindow.currentWindowId()}`)
  const text = useDraftText(key)
  // Keep showing the content while the sheet is closing.
  const [lastText, setLastText] = useState(text)
  if (isOpen && lastText !== text) setLastText(text)
  const displayedText = isOpen ? text : lastText
  const draftStore = useMemo(() => createDraftStore(key, shape), [key, shape])
  useEffect(() => {
    if (!isOpen) return
    const languageKey = languageRemountKey()
    const era = connectionStore?.value().era
    return () => {
      // Delete the draft only if the form was really closed. A new language or pairing also unmounts the form, but it
      // may open again with the same draft.
      if (languageRemountKey() === languageKey && connectionStore?.value().era === era)
        saveFieldDraft(key, '')
    }
  }, [isOpen, key, connectionStore])
  const value = useMemo(() => readJson(shape, displayedText || null, 'kept form'), [shape, displayedText])
  return [value, draftStore] as const
}
