// Creates the Tarnbot on the computer. Never sends two requests at a time.

import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { createDialogTitleFormatter } from '@/features/sessions/chatDialogTitles'
import { t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { trackStillHere } from '@/ui/navigation/navigateIfStillOnPage'
import {
  areInstructionsValid,
  instructionsOrTemplateDefault,
  isTarnbotNameValid,
  type TarnbotDraft,
} from './tarnbotDraft'

export interface TarnbotCreationState {
  busy: boolean
  /** Id of the new Tarnbot; null until it exists. */
  tarnbotId: string | null
  /** The text of the error. */
  failure: string | null
  /** Creates the Tarnbot, or tries again after a failure. */
  createTarnbot: () => void
}

/** `onFailedAfterClose` is called if the creation fails after the user has closed the wizard. */
export function useTarnbotCreation(
  draft: TarnbotDraft,
  onCreated: () => void,
  onFailedAfterClose: () => void,
): TarnbotCreationState {
  const { command, refresh } = useConnection()
  const [busy, setBusy] = useState(false)
  const [createdId, setCreatedId] = useState<string | null>(null)
  const [failure, setFailure] = useState<string | null>(null)

  const run = async () => {
    if (busy || !isTarnbotNameValid(draft) || !areInstructionsValid(draft)) return
    const isStillHere = trackStillHere()
    setBusy(true)
    setFailure(null)
    const { name, face, color, model } = draft
    try {
      const params = {
        name: name.trim(),
        face,
        color,
        instructions: instructionsOrTemplateDefault(draft),
        ...(model && { harness: model.harness, model: model.id }),
      }
      const { tarnbotId } = await command('tarnbot.create', params)
      await refresh()
      haptics.success()
      setCreatedId(tarnbotId)
      onCreated()
    } catch (reason) {
      setFailure(detailedFailure(reason))
      if (!isStillHere()) {
        onFailedAfterClose()
        tell(t('Setup didn’t finish'), reason, createDialogTitleFormatter(name.trim()))
      }
    }
    setBusy(false)
  }
  return { busy, tarnbotId: createdId, failure, createTarnbot: () => void run() }
}
