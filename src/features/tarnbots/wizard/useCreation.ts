// Makes the Tarnbot on the computer, once.

import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { ofChat } from '@/features/sessions/aboutChat'
import { t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { whileHere } from '@/ui/navigation/fromHere'
import { areInstructionsValid, instructionsOf, isNameValid, type Wishes } from './wishes'

export interface Creation {
  busy: boolean
  /** Of the Tarnbot that was made. */
  tarnbotId: string | null
  failure: string | null
  run: () => void
}

/** `onLeft` is for wishes that failed when their page had been closed. */
export function useCreation(wishes: Wishes, onMade: () => void, onLeft: () => void): Creation {
  const { command, refresh } = useConnection()
  const [busy, setBusy] = useState(false)
  const [made, setMade] = useState<string | null>(null)
  const [failure, setFailure] = useState<string | null>(null)

  const run = async () => {
    // Name and instructions have to pass their checks before anything is sent. A run that is
    // refused here sets no failure text and calls neither callback.
    if (busy || !isNameValid(wishes) || !areInstructionsValid(wishes)) return
    // Has to be taken before the first await, while the page that started the run is still the
    // current one.
    const isHere = whileHere()
    setBusy(true)
    setFailure(null)
    const { name, face, color, model } = wishes
    try {
      // Without a picked model the spread adds nothing, so `harness` and `model` are missing from
      // the request altogether.
      const wanted = {
        name: name.trim(),
        face,
        color,
        instructions: instructionsOf(wishes),
        ...(model && { harness: model.harness, model: model.id }),
      }
      const { tarnbotId } = await command('tarnbot.create', wanted)
      await refresh()
      haptics.success()
      setMade(tarnbotId)
      onMade()
    } catch (reason) {
      setFailure(saidFailure(reason))
      // A closed page can't show the failure text, so the wishes are handed back through `onLeft`
      // and a dialog names the Tarnbot instead.
      if (!isHere()) {
        onLeft()
        tell(t('Setup didn’t finish'), reason, ofChat(name.trim()))
      }
    }
    setBusy(false)
  }
  // `run` catches the rejected command itself, so its promise can be dropped.
  return { busy, tarnbotId: made, failure, run: () => void run() }
}
