// Opens a file in another app. Does nothing while the file is already being opened.
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { openInSystem } from '@/features/media/openInSystem'
import { useT } from '@/i18n'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { reportFailure } from '@/ui/dialogs/dialogQueue'

interface OpenInOtherApp {
  open: () => void
  opening: boolean
}

/**
 * `opening` guards `open` and is also returned, so that a button can show the progress.
 */
export function useOpenInSystem(file: MediaFile): OpenInOtherApp {
  const t = useT()
  const { command } = useConnection()
  const [opening, setOpening] = useState(false)
  const open = () => {
    if (opening) return
    setOpening(true)
    // `catch` turns a failure into a dialog, so callers get no promise to handle. `finally` comes
    // after it and ends `opening` in both cases; otherwise one failure would block further
    // attempts.
    openInSystem(command, file)
      .catch(failure => reportFailure(t("Couldn't open the file"), failure))
      .finally(() => setOpening(false))
  }
  return { open, opening }
}
