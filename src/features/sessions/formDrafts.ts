// Forms, and texts of the computer that are being changed: kept as single fields are.
import { use, useEffect, useMemo, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { textsVersion } from '@/i18n'
import { browserWindowSync } from '@/platform/otherBrowserWindows'
import { readJson, record, type Shape, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import {
  createJsonDraft,
  currentFieldDraftKey,
  type JsonDraft,
  saveFieldDraft,
  useDraftText,
  useFieldDraftKey,
} from './fieldDrafts'

/** The hash names the version that it was made from. */
export const versionedTextShape = record({ text, hash: text })
export type VersionedText = ShapeValue<typeof versionedTextShape>

/** For a text of the computer that the user has changed and that the computer has not taken. */
export function unsavedTextDraft(...keyParts: readonly string[]): JsonDraft<VersionedText> {
  return createJsonDraft(currentFieldDraftKey(`text:${keyParts.join(':')}`), versionedTextShape)
}

/**
 * The fields of a form that belong together, over `initialForm`, which is how it begins. `removeSent` empties it, unless another
 * one was begun meanwhile.
 */
export function useFormDraft<Form extends object>(
  formName: string,
  shape: Shape<Partial<Form>>,
  initialForm: Form,
) {
  const key = useFieldDraftKey(formName)
  const text = useDraftText(key)
  const field = useMemo(() => createJsonDraft(key, shape), [key, shape])
  const form = useMemo(
    (): Form => ({ ...initialForm, ...readJson(shape, text || null, 'kept form') }),
    [text, shape, initialForm],
  )
  const currentForm = (): Form => ({ ...initialForm, ...field.read() })
  return {
    form,
    change(changes: Partial<Form>) {
      const next = { ...currentForm(), ...changes }
      field.write(structuralEqual(next, initialForm) ? null : next)
    },
    removeSent(sent: Form) {
      if (structuralEqual(currentForm(), sent)) field.write(null)
    },
  }
}

/**
 * For forms that begin anew at every opening: what was written is there again after a reload or the app's end, and
 * goes when the form is closed. Each window of a browser has its own. Null until something was written.
 */
export function useDraftWhileOpen<Value>(formName: string, shape: Shape<Value>, isOpen = true) {
  const source = use(ConnectionContext)
  const key = useFieldDraftKey(`${formName}:${browserWindowSync.currentWindowId()}`)
  const text = useDraftText(key)
  // A sheet that is being closed shows to its end what was in it.
  const [last, show] = useState(text)
  if (isOpen && last !== text) show(text)
  const shown = isOpen ? text : last
  const field = useMemo(() => createJsonDraft(key, shape), [key, shape])
  useEffect(() => {
    if (!isOpen) return
    const edition = textsVersion()
    const era = source?.value().era
    return () => {
      // With a new language or pairing the whole app is drawn anew: that closes no form, and its sheet may need to be
      // opened again.
      if (textsVersion() === edition && source?.value().era === era) saveFieldDraft(key, '')
    }
  }, [isOpen, key, source])
  const value = useMemo(() => readJson(shape, shown || null, 'kept form'), [shape, shown])
  return [value, field] as const
}
