// How every form is saved. Its fields stay open while that takes its time, and what the user changes meanwhile counts: a
// form closes only once the computer has all that stands in it. Where that fails it stays as it is, and says so. Fields
// that can't be saved again, as the address of a new connector, rest while they are sent. What stays open all the time, as
// an `EditedForm`, an `EditedText` or the line for the next note, keeps what was written since, and shows that it isn't saved.
import { useEffect, useRef } from 'react'
import { deliveryStatus, PartialFailureError } from '@/tarn/link/failures'
import { structuralEqual } from '@/tarn/structuralEqual'
import { useStableCallback } from '@/ui/useStableCallback'

/**
 * Brings a form to the computer, once more for as long as something else stands in it by then. What still waits for the
 * link when the form is changed should go by `isNewest`, and never leaves then. Gives false when the user doesn't want it.
 */
export type SaveFormToComputer<Form> = (form: Form, isLatestForm: () => boolean) => Promise<unknown>

/**
 * `read` gives what stands in the form, and null once it is gone: nothing follows then. Resolves to what the computer has,
 * or to null when the user didn't want it; rejects as `save` does.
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

/** For a form that is gone with who draws it. */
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
