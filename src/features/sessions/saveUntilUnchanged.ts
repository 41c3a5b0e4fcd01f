// Saves a form whose fields stay editable during the save, and saves it again if the user changes something meanwhile.
// Disable fields that can't be saved twice, and don't use this for inputs that are always open, such as an
// `EditableForm`.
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
 * Resolves to the form that was saved, or to null if the user declined or the form was closed. `read` returns the
 * current form, or null once it is closed.
 */
export async function saveUntilUnchanged<Form>(
  read: () => Form | null,
  save: SaveFormToComputer<Form>,
): Promise<Form | null> {
  let hasSavedOnce = false
  for (let form = read(); form !== null; form = read()) {
    const sent = form
    let isOutdated = false
    const isNewest = () => {
      const now = read()
      isOutdated = now !== null && !structuralEqual(now, sent)
      return !isOutdated
    }
    try {
      if ((await save(sent, isNewest)) === false) return null
      if (isNewest()) return sent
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
  read: () => Form,
): (save: SaveFormToComputer<Form>) => Promise<Form | null> {
  const now = useStableCallback(read)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return save => saveUntilUnchanged(() => (isMounted.current ? now() : null), save)
}
