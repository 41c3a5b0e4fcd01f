// The menu that opens after a long press on a message from the user.

import { use } from 'react'
import { useConnectionStore } from '@/features/connection/useConnection'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager, useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { useT } from '@/i18n'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { clipboard } from '@/platform/clipboard'
import { consumeSelectedText } from '@/platform/selectableTextPressProps'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import type { UserMessageItem } from '@/tarn/conversation/conversationTypes'
import { ChatGoneError } from '@/tarn/link/requestErrors'
import { reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/textPromptState'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { useTranscriptActions } from '../transcriptActions'
import { TranscriptConversationId, TurnPositionContext } from '../transcriptContexts'
import { deleteLocalMessage } from './messagesDeletedOnThisPhone'
import { isOnComputer } from './messageToRetryOrFork'
import { runAfterMenuCloses } from './runAfterMenuCloses'

/**
 * `item` is the pressed message. `isTurnRunning` is about the turn around it, and it decides,
 * together with the turn's position, whether editing is offered.
 */
interface UserMessageMenuProps {
  item: UserMessageItem
  /** True while the agent is still working on this turn. */
  isTurnRunning: boolean
  open: boolean
  onClose: () => void
}

export function UserMessageMenu({
  item: { id, text, pending },
  isTurnRunning,
  open,
  onClose,
}: UserMessageMenuProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const conversationId = use(TranscriptConversationId)
  // Read from the context instead of a prop. Editing normally needs this to be true, while forking
  // and hiding don't depend on it.
  const isNewestTurn = use(TurnPositionContext) === 'open'
  const connection = useConnectionStore()
  const trackTitle = useTrackChatTitle(conversationId)
  const draftKey = useChatDraftKey(conversationId)
  // Copies the selection if there is one, otherwise the complete message. It is the one entry that
  // a pending message has, too.
  const copy = () => void clipboard.writeText(consumeSelectedText() || text).catch(() => {})
  const entries: ChoiceItem[] = [{ label: t('Copy'), icon: 'copy', onPress: copy }]
  if (actions && !pending && isOnComputer(id)) {
    // Belongs to this message id. The prompt works with it, the end of `edit` clears it, and the
    // condition further down reads it to decide whether the entry must stay.
    const editDraft = fieldDraft(`message:${id}`)
    const edit = async () => {
      const title = t('Edit and resend')
      const newText = await promptText({
        title,
        initial: text,
        confirm: t('Send'),
        multiline: true,
        draft: editDraft,
      })
      // Covers a cancelled prompt, an emptied field and an unchanged text. Only the original is
      // trimmed here, so "Hi\n" edited to "Hi" sends nothing.
      if (!newText || newText === text.trim()) return
      // The connection may have been lost while the user was editing. Say so now, instead of after the usual timeout of
      // half a minute.
      if (!connection.value().connected)
        return tell(t('Couldn’t send'), t("Can't reach Tarn on your computer."))
      // Taken before the request, so that every dialog after it can name the chat to which the
      // edit belonged.
      const formatTitle = trackTitle()
      // Sending and restoring use this version, while the draft is cleared with `newText`, the
      // answer exactly as the prompt returned it.
      const visibleText = removeInvisibleCharacters(newText)
      try {
        await actions.editAndResend(id, visibleText, text)
      } catch (failure) {
        const isChatGone = failure instanceof ChatGoneError
        // Failures other than these two leave through this return. They skip `removeAnswer`, so
        // the edited text is still there when the menu is opened again.
        if (!isChatGone && !(failure instanceof ChangedOnComputerError))
          return reportFailure(t('Couldn’t send'), failure, formatTitle)
        const { drafts, outbox } = outgoingMessageManager
        // Happens for a changed chat as well as for one that is gone, and has to come before the
        // move below: that call gets only the conversation id, not the text.
        drafts.restoreToDraft(draftKey, { text: visibleText, attachments: [] })
        // Also applies the plan mode and access of the chat to the draft for new chats.
        if (isChatGone && conversationId) await outbox.moveUnsentContentToNewChatDraft(conversationId)
        const explanation = t(
          'This chat has new messages, so your edit wasn’t sent. Your text is now in the message field.',
        )
        tell(t('Couldn’t send'), isChatGone ? new ChatGoneError() : explanation, formatTitle)
      }
      // Runs after a successful send or after the text has reached a draft. The early returns for
      // a lost connection and for other failures skip it on purpose, as the text exists nowhere
      // else then.
      editDraft.removeAnswer(newText)
    }
    // If an edited text couldn't be sent, always show this entry. Without it, the user couldn't get the text back.
    if ((isNewestTurn && !isTurnRunning) || (open && editDraft.read())) {
      entries.push({
        label: t('Edit and resend'),
        icon: 'edit',
        // The prompt is a dialog of its own, so it waits for the menu to close. `void` drops the
        // promise, because `edit` reports failed sends itself.
        onPress: () => runAfterMenuCloses(() => void edit()),
      })
    }
    const { fork } = actions
    if (fork) {
      const forkHere = () => {
        const formatTitle = trackTitle()
        // Forks at this very message, unlike the menu of a reply, which first has to look for a
        // boundary in the turn.
        fork(id).catch(error => reportFailure(t("Couldn't fork this chat"), error, formatTitle))
      }
      entries.push({ label: t('Fork chat from here'), icon: 'branch', onPress: forkHere })
    }
  }
  // Stands outside the block above, so a message can be hidden even where no actions are
  // available.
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
