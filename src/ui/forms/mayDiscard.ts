import { useEffect } from 'react'
import { t } from '@/i18n'
import { ask } from '../dialogs/dialogQueue'

const written = new Set<object>()

/** While something is written in the form, whoever leads the user away from it asks first, too. */
export function useWritten(isWritten: boolean): void {
  useEffect(() => {
    if (!isWritten) return
    const form = {}
    written.add(form)
    return () => void written.delete(form)
  }, [isWritten])
}

/** Before a form goes: what the user wrote in it only goes with his word. Without an answer, of every open form. */
export async function mayDiscard(isWritten: boolean = written.size > 0): Promise<boolean> {
  return (
    !isWritten || ask({ title: t('Discard what you entered?'), confirm: t('Discard'), destructive: true })
  )
}
