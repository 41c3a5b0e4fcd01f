// How every form is saved. Its fields stay open while that takes its time, and what the user changes meanwhile counts: a
// form closes only once the computer has all that stands in it. Where that fails it stays as it is, and says so.
import { deliveryAfter } from '@/tarn/link/failures'
import { structuralEqual } from '@/tarn/structuralEqual'

/**
 * `read` gives what stands in the form at any time. `save` brings it to the computer, once more for as long as something
 * else stands there by then; it gives false when the user doesn't want it. What still waits for the link when the form
 * is changed should go by `isNewest`, and never leaves then. Resolves to whether all is saved, and rejects as `save` does.
 */
export async function saveNewest<Form>(
  read: () => Form,
  save: (form: Form, isNewest: () => boolean) => Promise<unknown>,
): Promise<boolean> {
  for (;;) {
    const form = read()
    let gaveWay = false
    const isNewest = () => {
      gaveWay = !structuralEqual(read(), form)
      return !gaveWay
    }
    try {
      if ((await save(form, isNewest)) === false) return false
      if (isNewest()) return true
    } catch (failure) {
      if (!gaveWay || deliveryAfter(failure) !== 'not sent') throw failure
    }
  }
}
