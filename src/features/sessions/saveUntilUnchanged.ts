// Saves a form whose fields stay editable during the save, and saves it again if the user changes something meanwhile.
// Disable fields that can't be saved twice, and don't use this for inputs that are always open, such as an
// `EditableFormStore`.
import { useEffect, useRef } from 'react'
import { deliveryStatus, PartialFailureError } from '@/tarn/link/requestErrors'
import { structuralEqual } from '@/tarn/structuralEqual'
import { useStableCallback } from '@/ui/useStableCallback'

/**
 * Sends a form to the computer. Resolves to false if the user declines. If the request has to wait for the connection,
 * check `isLatestForm` before sending, so that an outdated form is never sent.
 */
export type SaveFormToComputer<Form> = (form: Form, isLatestForm: () => boolean) => Promise<unknown>

/**
 * Resolves to the form that was saved, or to null if the user declined or the form was closed. `readForm` returns the
 * current form, or null once it is closed.
 */
export async function saveUntilUnchanged<Form>(
  readForm: () => Form | null,
  save: SaveFormToComputer<Form>,
): Promise<Form | null> {
  let hasSavedOnce = false
  for (let form = readForm(); form !== null; form = readForm()) {
    const formToSave = form
    let isOutdated = false
    const isLatestForm = () => {
      const currentForm = readForm()
      isOutdated = currentForm !== null && !structuralEqual(currentForm, formToSave)
      return !isOutdated
    }
    try {
      if ((await save(formToSave, isLatestForm)) === false) return null
      if (isLatestForm()) return formToSave
      hasSavedOnce = true
    } catch (failure) {
      if (deliveryStatus(failure) !== 'not sent') throw failure
      if (isOutdated) continue
      throw hasSavedOnce
        ? new PartialFailureError('Your earlier changes were saved, but the latest ones weren’t. Save again.')
        : failure
    }
  }
  return null
}

/** Hook version of `saveUntilUnchanged`, which stops saving when the component unmounts. */
export function useSaveUntilUnchanged<Form>(
  readForm: () => Form,
): (save: SaveFormToComputer<Form>) => Promise<Form | null> {
  const readCurrentForm = useStableCallback(readForm)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return save => saveUntilUnchanged(() => (isMounted.current ? readCurrentForm() : null), save)
}
