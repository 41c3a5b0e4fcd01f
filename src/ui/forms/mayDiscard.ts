import { t } from '@/i18n'
import { ask } from '../dialogs/dialogQueue'

/** Before a form goes: what the user wrote in it only goes with his word. */
export async function mayDiscard(isWritten: boolean): Promise<boolean> {
  return (
    !isWritten || ask({ title: t('Discard what you entered?'), confirm: t('Discard'), destructive: true })
  )
}
