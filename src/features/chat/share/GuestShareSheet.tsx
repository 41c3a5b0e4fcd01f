// Lets a guest follow a chat live through a one-time link. A message from the guest is sent only after the user has
// approved it.
import { useEffect, useState } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { haptics } from '@/ui/haptics'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStateWithResetKey } from '../screen/useStateWithResetKey'
import { type GuestShare, subscribeToGuestShare } from './chatSharedWithGuest'
import { ShareWithGuestView } from './ShareWithGuestView'

interface GuestShareSheetProps {
  open: boolean
  onClose: () => void
  sessionId: string
}

/** Each chat needs its own instance, so a parent component has to use the chat's id as `key`. */
export function GuestShareSheet({ open, onClose, sessionId }: GuestShareSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const share = useGuestShare(sessionId, open)
  const [error, setError] = useStateWithResetKey<string | null>(open ? 'open' : 'closed', null)
  const linkRequest = useOneAtATime()
  const decisionRequest = useOneAtATime()
  const showError = (failure: unknown) => setError(plainFailure(failure))
  const threadParams = { threadId: sessionId }
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('Share this chat')}
      maxHeight="80%"
      testID="guest-share-sheet"
      headerLeft={<BackOrCloseButton onPress={onClose} />}
    >
      <ShareWithGuestView
        share={share}
        busy={linkRequest.busy}
        isDeciding={decisionRequest.busy}
        error={error}
        onError={showError}
        onCreate={() =>
          linkRequest.run(showError, async () => {
            setError(null)
            await command('guestShare.create', { ...threadParams, seen: share?.id ?? null })
            haptics.success()
          })
        }
        onStop={() =>
          linkRequest.run(showError, async () => {
            setError(null)
            await command('guestShare.close', threadParams)
          })
        }
        onDecide={({ id: guestMessageId, text: seen }, decision) =>
          decisionRequest.run(showError, async () => {
            setError(null)
            await command('guestShare.resolveMessage', { ...threadParams, guestMessageId, decision, seen })
            haptics.selection()
          })
        }
      />
    </BottomSheet>
  )
}

function useGuestShare(conversationId: string, open: boolean): GuestShare | null {
  const { pairing } = useConnection()
  const [share, setShare] = useState<GuestShare | null>(null)
  useEffect(() => {
    if (!open || !pairing) return
    try {
      return subscribeToGuestShare(adapterFor(pairing), conversationId, setShare)
    } catch {
      // The phone has just been unpaired from this computer, so nothing is shared any more.
      return
    }
  }, [open, pairing, conversationId])
  return share
}
