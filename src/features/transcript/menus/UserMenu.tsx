// What can be done with a message of the user's.

import { use } from 'react'
import { useConnectionSource } from '@/features/connection/useConnection'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { keptText } from '@/features/sessions/keptFields'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { useT } from '@/i18n'
import { onlyVisible } from '@/i18n/visibleText'
import { clipboard } from '@/platform/clipboard'
import { selectedWords } from '@/platform/textPress'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import type { UserItem } from '@/tarn/conversation/types'
import { ChatGone } from '@/tarn/link/failures'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/promptState'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import { TranscriptConversationId, TurnStanding } from '../contexts'
import { useTranscriptActions } from '../transcriptActions'
import { afterMenu } from './afterMenu'
import { deleteLocalMessage } from './deletedMessages'
import { isOnComputer } from './messageRules'

/**
 * `item` supplies the id, the text and whether the message is still pending. A pending message
 * offers nothing but Copy.
 */
interface UserMenuProps {
  item: UserItem
  /** Its turn still works or writes. */
  turnLive: boolean
  open: boolean
  onClose: () => void
}

export function UserMenu({ item: { id, text, pending }, turnLive, open, onClose }: UserMenuProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const conversationId = use(TranscriptConversationId)
  const isOpen = use(TurnStanding) === 'open'
  const connection = useConnectionSource()
  const aboutChat = useAboutChat(conversationId)
  const draftKey = useDraftKey(conversationId)
  // Without a conversation id, this is the key of the draft for a new chat. An edit goes there if
  // its own chat no longer exists.
  const newChat = useDraftKey()
  const copy = () => void clipboard.writeText(selectedWords() || text).catch(() => {})
  const entries: ChoiceItem[] = [{ label: t('Copy'), icon: 'copy', onPress: copy }]
  if (actions && !pending && isOnComputer(id)) {
    // Keyed by the message, so an unsent edit is found again when the menu of the same message
    // opens later.
    const words = keptText(`message:${id}`)
    const edit = async () => {
      const title = t('Edit and resend')
      const next = await promptText({ title, initial: text, confirm: t('Send'), multiline: true, words })
      // Cancelled, empty and unchanged input all end here. The comparison uses the trimmed
      // original: for "Hi " the answer "Hi" counts as unchanged and isn't sent.
      if (!next || next === text.trim()) return
      // The link may have broken while he wrote. Half a minute later nobody knows any more what the answer is about.
      if (!connection.value().connected)
        return tell(t('Couldn’t send'), t("Can't reach Tarn on your computer."))
      const titled = aboutChat()
      // The cleaned text is what gets sent and restored, but `takeAnswer` below receives `next` as
      // it was typed.
      const written = onlyVisible(next)
      try {
        await actions.editAndResend(id, written)
      } catch (failure) {
        const isGone = failure instanceof ChatGone
        // Only a missing chat or a changed one is handled further down. Any other failure is
        // reported and returns before `takeAnswer`, so the kept words stay for another attempt.
        if (!isGone && !(failure instanceof ChangedSince))
          return reportFailure(t('Couldn’t send'), failure, titled)
        // A chat that is gone has no message field to return to, so the text goes to the new
        // chat's draft. If the chat has only changed, its own draft gets the text.
        outgoing.drafts.restoreToDraft(isGone ? newChat : draftKey, { text: written, attachments: [] })
        const where = t(
          'This chat has new messages, so your edit wasn’t sent. Your text is now in the message field.',
        )
        tell(t('Couldn’t send'), isGone ? new ChatGone() : where)
      }
      // Reached after a successful send, and also once the text has been put in a draft. In both
      // cases it no longer has to be kept here.
      words.takeAnswer(next)
    }
    // Words that couldn't leave, in a chat that has gone on since, would be out of reach.
    if ((isOpen && !turnLive) || (open && words.read())) {
      entries.push({ label: t('Edit and resend'), icon: 'edit', onPress: () => afterMenu(() => void edit()) })
    }
    const { fork } = actions
    if (fork) {
      const forkHere = () => {
        const titled = aboutChat()
        fork(id).catch(error => reportFailure(t("Couldn't fork this chat"), error, titled))
      }
      entries.push({ label: t('Fork chat from here'), icon: 'branch', onPress: forkHere })
    }
  }
  // Needs no `isOnComputer` check, unlike editing and forking. Hiding the message "m" also takes
  // away the user's files with the id "m:files".
  if (conversationId && !pending) {
    entries.push({
      label: t('Hide on this phone'),
      icon: 'trash',
      destructive: true,
      onPress: () => deleteLocalMessage(conversationId, id),
    })
  }
  return <ChoiceSheet open={open} onClose={onClose} title={t('Your message')} sections={[entries]} />
}
