// Adds an annotated picture of the remote screen to the draft of a chat. The user can write more before sending it.

import { addMessageWithQuote } from '@/features/composer/api/composerInbox'
import { showAttachmentLimitDialog, tooLarge } from '@/features/composer/attaching/attachmentSizeLimits'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/chatNavigation'
import { t } from '@/i18n'
import { type Attachment, MAX_ATTACHMENTS, sizeOfDataUrl } from '@/tarn/outgoing/attachments'
import { saveContent } from '@/tarn/outgoing/fileStore'
import { tell } from '@/ui/dialogs/dialogQueue'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import type { AnnotatedScreenshot } from '../stage/AnnotateOverlay'

interface TargetChat {
  draftKey: string
  /** Undefined for the next new chat. */
  chat?: { id: string; projectId: string }
  /** Describes what the picture shows, for example "Computer screen". */
  label: string
}

/** Returns false if the picture can't be added to the draft. In that case, a dialog shows the reason. */
export function addAnnotationToDraft(
  { note, frameUri }: AnnotatedScreenshot,
  targetChat: TargetChat,
): boolean {
  const picture = attachmentFromDataUri(frameUri)
  const refusal = tooLarge(picture)
  if (refusal) tell(t('Could not attach'), refusal)
  else if (outgoingMessageManager.drafts.readDraftFiles(targetChat.draftKey).length >= MAX_ATTACHMENTS)
    showAttachmentLimitDialog()
  else {
    addToChatDraft(
      picture,
      note || t('Look at what I marked on the {label}', { label: targetChat.label }),
      targetChat,
    )
    return true
  }
  return false
}

async function addToChatDraft(picture: Attachment, message: string, { draftKey, chat, label }: TargetChat) {
  const { drafts, files } = outgoingMessageManager
  const ifStillHere = guardNavigation()
  // Save the picture as a file. It can have several megabytes, too much for the draft's own storage.
  const savedPicture = await saveContent(files, picture)
  drafts.turnOffUnusedImageMode(draftKey)
  drafts.writeDraftFiles(draftKey, [...drafts.readDraftFiles(draftKey), savedPicture])
  if (chat) addMessageWithQuote(`[${label}]`, message, chat.id, draftKey)
  else drafts.appendToDraft(draftKey, message)
  ifStillHere(() => (chat ? openConversationFromPage(chatHref(chat.projectId, chat.id)) : openNewChat()))
}

const EXTENSION_BY_MIME_TYPE = new Map([
  ['image/svg+xml', 'svg'],
  ['image/jpeg', 'jpg'],
])

function attachmentFromDataUri(uri: string): Attachment {
  const mimeType = /^data:([^;,]+)/.exec(uri)?.[1] ?? 'image/png'
  return {
    id: `annotated-${Date.now()}`,
    name: `annotated-screen.${EXTENSION_BY_MIME_TYPE.get(mimeType) ?? 'png'}`,
    mimeType,
    size: sizeOfDataUrl(uri),
    uri,
    data: '',
  }
}
