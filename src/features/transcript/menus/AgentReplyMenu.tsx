// The menu of an agent's reply. Retrying and forking apply to the complete turn.
import { use } from 'react'
import { ComposerQuote } from '@/features/composer/api/ComposerSeamsProvider'
import { removeUnrenderedMarkdown } from '@/features/markdown/text/removeUnrenderedMarkdown'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import { useT } from '@/i18n'
import { clipboard } from '@/platform/clipboard'
import { consumeSelectedText } from '@/platform/selectableTextPressProps'
import { canShareText, shareText } from '@/platform/share'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { isTurnRunning } from '@/tarn/conversation/isTurnRunning'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { useTranscriptActions } from '../transcriptActions'
import { TranscriptConversationId, TurnPositionContext } from '../transcriptContexts'
import { deleteLocalMessage } from './messagesDeletedOnThisPhone'
import { forkBoundaryMessageId, isOnComputer, retryTarget } from './messageToRetryOrFork'
import { runAfterMenuCloses } from './runAfterMenuCloses'

/**
 * `itemId` and `text` belong to one reply, while `turn` is the whole turn around it. Copying,
 * sharing, quoting and hiding work on the reply. Retrying and forking are worked out from the
 * turn.
 */
interface AgentReplyMenuProps {
  itemId: string
  text: string
  turn: Turn
  open: boolean
  onClose: () => void
  onSelectText: () => void
}

export function AgentReplyMenu({ itemId, text, turn, open, onClose, onSelectText }: AgentReplyMenuProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const quote = use(ComposerQuote)
  const conversationId = use(TranscriptConversationId)
  const trackTitle = useTrackChatTitle(conversationId)
  // A turn can be retried only at the position 'open' and once it has stopped running. Otherwise
  // `retryTarget` isn't even asked, and the Retry entry is left out.
  const canRetry = use(TurnPositionContext) === 'open' && !isTurnRunning(turn)
  const retryMessage = canRetry ? retryTarget(turn) : null
  // Computed whatever the turn's position is, so an older turn, or one that is still running, can
  // offer the fork although it offers no retry.
  const forkMessageId = forkBoundaryMessageId(turn)
  // Copy, share and quote all use this text, so the three give the same words for one reply.
  const visibleText = removeUnrenderedMarkdown(text)
  // Selected text takes precedence. An empty selection is falsy, so the whole reply is copied
  // instead. A failed write is ignored.
  const copy = () => void clipboard.writeText(consumeSelectedText() || visibleText).catch(() => {})
  const entries: ChoiceItem[] = [
    { label: t('Copy'), icon: 'copy', onPress: copy },
    { label: t('Select text'), icon: 'list', onPress: () => runAfterMenuCloses(onSelectText) },
  ]
  if (canShareText) {
    // A rejected share ends here without a dialog, unlike a failed retry or fork, which is
    // reported.
    const share = () => runAfterMenuCloses(() => void shareText(visibleText).catch(() => {}))
    entries.push({ label: t('Share'), icon: 'share', onPress: share })
  }
  if (actions && retryMessage) {
    const retry = () => {
      // Taken at the press, before the request starts, because the failure dialog may appear much
      // later.
      const formatTitle = trackTitle()
      haptics.send()
      actions
        .editAndResend(retryMessage.messageId, retryMessage.text)
        .catch(error => reportFailure(t('Couldn’t try again'), error, formatTitle))
    }
    // The entries appear in the order in which they are pushed, so moving one of these blocks also
    // moves its entry in the menu.
    entries.push({ label: t('Retry'), icon: 'refresh', onPress: retry })
  }
  if (quote) entries.push({ label: t('Ask about this'), icon: 'chat', onPress: () => quote(visibleText) })
  const fork = actions?.fork
  // `actions` may be missing, and it may also come without `fork`. The entry needs the function as
  // well as a message at which the fork can end.
  if (fork && forkMessageId) {
    const forkHere = () => {
      const formatTitle = trackTitle()
      fork(forkMessageId).catch(error => reportFailure(t("Couldn't fork this chat"), error, formatTitle))
    }
    entries.push({ label: t('Fork chat from here'), icon: 'branch', onPress: forkHere })
  }
  // The conversation id is the key under which the hidden message is stored, so nothing can be
  // hidden without it.
  if (conversationId && isOnComputer(itemId)) {
    entries.push({
      label: t('Hide on this phone'),
      icon: 'trash',
      destructive: true,
      onPress: () => deleteLocalMessage(conversationId, itemId),
    })
  }
  return <ChoiceSheet open={open} onClose={onClose} title={t('Reply')} sections={[entries]} />
}
