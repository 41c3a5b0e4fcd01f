// What can be done with a reply of the agent's. Trying again and forking are about its whole turn.
import { use } from 'react'
import { ComposerQuote } from '@/features/composer/seams/ComposerSeams'
import { asCopied } from '@/features/markdown/text/copied'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { useT } from '@/i18n'
import { clipboard } from '@/platform/clipboard'
import { canShareText, shareText } from '@/platform/share'
import { selectedWords } from '@/platform/textPress'
import type { Turn } from '@/tarn/conversation/types'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import { TranscriptConversationId, TurnStanding } from '../contexts'
import { useTranscriptActions } from '../transcriptActions'
import { afterMenu } from './afterMenu'
import { deleteLocalMessage } from './deletedMessages'
import { forkBoundaryMessageId, isOnComputer, retryTarget } from './messageRules'

/**
 * The menu acts on two scopes: `itemId` and `text` stand for the single reply, `turn` for
 * everything that a retry or a fork has to look at.
 */
interface ReplyMenuProps {
  itemId: string
  text: string
  turn: Turn
  open: boolean
  onClose: () => void
  onSelectText: () => void
}

export function ReplyMenu({ itemId, text, turn, open, onClose, onSelectText }: ReplyMenuProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const quote = use(ComposerQuote)
  const conversationId = use(TranscriptConversationId)
  const aboutChat = useAboutChat(conversationId)
  // Null for a turn that isn't 'open', and also if `retryTarget` finds no message to send again.
  // Both cases leave out the Retry entry below.
  const retried = use(TurnStanding) === 'open' ? retryTarget(turn) : null
  const boundary = forkBoundaryMessageId(turn)
  // Prepared once and shared by copying, sharing and quoting, so that they can't differ in what
  // they hand on.
  const copied = asCopied(text)
  // The selection is read at the press, not while rendering. If nothing is selected, `||` falls
  // through to the whole reply.
  const copy = () => void clipboard.writeText(selectedWords() || copied).catch(() => {})
  const entries: ChoiceItem[] = [
    { label: t('Copy'), icon: 'copy', onPress: copy },
    { label: t('Select text'), icon: 'list', onPress: () => afterMenu(onSelectText) },
  ]
  if (canShareText) {
    // Waits until the menu has gone, as text selection does. Copying opens nothing, so it runs
    // right away.
    const share = () => afterMenu(() => void shareText(copied).catch(() => {}))
    entries.push({ label: t('Share'), icon: 'share', onPress: share })
  }
  if (actions && retried) {
    const retry = () => {
      // Must come before the request: `titled` is handed to the dialog if the request fails, by
      // which time the user may have moved on.
      const titled = aboutChat()
      haptics.send()
      actions
        .editAndResend(retried.messageId, retried.text)
        .catch(error => reportFailure(t('Couldn’t try again'), error, titled))
    }
    entries.push({ label: t('Retry'), icon: 'refresh', onPress: retry })
  }
  if (quote) entries.push({ label: t('Ask about this'), icon: 'chat', onPress: () => quote(copied) })
  const fork = actions?.fork
  // Without a boundary there is no message to fork at, so the entry is left out instead of failing
  // when pressed.
  if (fork && boundary) {
    const forkHere = () => {
      const titled = aboutChat()
      fork(boundary).catch(error => reportFailure(t("Couldn't fork this chat"), error, titled))
    }
    entries.push({ label: t('Fork chat from here'), icon: 'branch', onPress: forkHere })
  }
  if (conversationId && isOnComputer(itemId)) {
    entries.push({
      label: t('Hide on this phone'),
      icon: 'trash',
      destructive: true,
      // Adds the id to this chat's hidden set, which is replaced by a new one. A repeated id
      // changes nothing, and no request goes to the computer.
      onPress: () => deleteLocalMessage(conversationId, itemId),
    })
  }
  return <ChoiceSheet open={open} onClose={onClose} title={t('Reply')} sections={[entries]} />
}
