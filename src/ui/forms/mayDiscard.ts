import { usePathname } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'
import { t } from '@/i18n'
import { agreeTo, ask, type Question } from '../dialogs/dialogQueue'

/** Each form's place, whose pages go together. */
const written = new Map<object, string | undefined>()

const placeOf = (path: string) => path.split('/')[1]

/** While something is written in the form, whoever leads the user away from it asks first, too. */
export function useWritten(isWritten: boolean): void {
  const path = usePathname()
  const keep = useEffectEvent((form: object) => written.set(form, placeOf(path)))
  useEffect(() => {
    if (!isWritten) return
    const form = {}
    keep(form)
    return () => {
      written.delete(form)
      if (written.size === 0) leaveIfAsked()
    }
  }, [isWritten])
}

const DISCARD: Question = {
  get title() {
    return t('Discard your changes?')
  },
  get confirm() {
    return t('Discard')
  },
  destructive: true,
}

/**
 * What was written has arrived: "Discard" wouldn't be true any more, and whoever is just asked whether the form may go
 * has wanted to leave. False when nobody is.
 */
export const leaveIfAsked = (): boolean => agreeTo(DISCARD)

/** Whether something would go with the page at this address. */
export function isWrittenAt(path: string): boolean {
  return [...written.values()].includes(placeOf(path))
}

export const isAnythingWritten = (): boolean => written.size > 0

/** Leads home, above which no page stays: at once, or with the word of who wrote in a form on the way there. */
export async function unwind(leadHome: () => void): Promise<void> {
  if (!isAnythingWritten() || (await mayDiscard())) leadHome()
}

/** Before a form goes: what the user wrote in it only goes with his word. Without an answer, of every open form. */
export const mayDiscard = async (isWritten = isAnythingWritten()): Promise<boolean> =>
  !isWritten || ask(DISCARD)
