// Forms, and texts of the computer that are being changed: kept as single fields are.
import { use, useEffect, useMemo, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { editionOfTexts } from '@/i18n'
import { otherWindows } from '@/platform/otherWindows'
import { readJson, record, type Shape, type Shaped, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { type KeptValue, keep, keptValue, ownField, useField, useStored } from './keptFields'

/** The hash names the version that it was made from. */
export const versionShape = record({ text, hash: text })
export type TextVersion = Shaped<typeof versionShape>

/** For a text of the computer that the user has changed and that the computer has not taken. */
export function keptVersion(...place: readonly string[]): KeptValue<TextVersion> {
  return keptValue(ownField(`text:${place.join(':')}`), versionShape)
}

/**
 * The fields of a form that belong together, over `blank`, which is how it begins. `takeSent` empties it, unless another
 * one was begun meanwhile.
 */
export function useKeptForm<Form extends object>(name: string, shape: Shape<Partial<Form>>, blank: Form) {
  const key = useField(name)
  const text = useStored(key)
  const field = useMemo(() => keptValue(key, shape), [key, shape])
  const form = useMemo(
    (): Form => ({ ...blank, ...readJson(shape, text || null, 'kept form') }),
    [text, shape, blank],
  )
  const now = (): Form => ({ ...blank, ...field.read() })
  return {
    form,
    change(some: Partial<Form>) {
      const next = { ...now(), ...some }
      field.write(structuralEqual(next, blank) ? null : next)
    },
    takeSent(sent: Form) {
      if (structuralEqual(now(), sent)) field.write(null)
    },
  }
}

/**
 * For forms that begin anew at every opening: what was written is there again after a reload or the app's end, and
 * goes when the form is closed. Each window of a browser has its own. Null until something was written.
 */
export function useKeptWhileOpen<Value>(name: string, shape: Shape<Value>, isOpen = true) {
  const source = use(ConnectionContext)
  const key = useField(`${name}:${otherWindows.own()}`)
  const text = useStored(key)
  // A sheet that is being closed shows to its end what was in it.
  const [last, show] = useState(text)
  if (isOpen && last !== text) show(text)
  const shown = isOpen ? text : last
  const field = useMemo(() => keptValue(key, shape), [key, shape])
  useEffect(() => {
    if (!isOpen) return
    const edition = editionOfTexts()
    const era = source?.value().era
    return () => {
      // With a new language or pairing the whole app is drawn anew: that closes no form, and its sheet may need to be
      // opened again.
      if (editionOfTexts() === edition && source?.value().era === era) keep(key, '')
    }
  }, [isOpen, key, source])
  const value = useMemo(() => readJson(shape, shown || null, 'kept form'), [shape, shown])
  return [value, field] as const
}
