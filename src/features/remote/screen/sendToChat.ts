// Hands a marked picture of the remote screen to a chat: into its draft, so that more can be written to it.

import { tellLimit, tooLarge } from '@/features/composer/attaching/limits'
import { sayAbout } from '@/features/composer/seams/composerInbox'
import { outgoing } from '@/features/sessions/outgoing'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/navigate'
import { t } from '@/i18n'
import { type Attachment, MAX_ATTACHMENTS } from '@/tarn/outgoing/attachments'
import { keepContent } from '@/tarn/outgoing/keptFiles'
import { tell } from '@/ui/dialogs/dialogQueue'
import { fromHere } from '@/ui/navigation/fromHere'
import type { AnnotatedFrame } from '../stage/AnnotateOverlay'

interface Receiver {
  draftKey: string
  /** None: the next new chat. */
  chat?: { id: string; projectId: string }
  /** What the picture shows. */
  label: string
}

/** False when the draft can't take it, which the person is told. */
export function sendToChat({ note, frameUri }: AnnotatedFrame, to: Receiver): boolean {
  const picture = attachmentOf(frameUri)
  const refusal = tooLarge(picture)
  if (refusal) tell(t('Could not attach'), refusal)
  else if (outgoing.drafts.readDraftFiles(to.draftKey).length >= MAX_ATTACHMENTS) tellLimit()
  else {
    deliver(picture, note || t('Look at what I marked on the {label}', { label: to.label }), to)
    return true
  }
  return false
}

async function deliver(picture: Attachment, message: string, { draftKey, chat, label }: Receiver) {
  const { drafts, files } = outgoing
  const goOn = fromHere()
  // Megabytes, which the record of a draft has no room for.
  const kept = await keepContent(files, picture)
  drafts.writeDraftFiles(draftKey, [...drafts.readDraftFiles(draftKey), kept])
  if (chat) sayAbout(`[${label}]`, message, chat.id, draftKey)
  else drafts.addToDraft(draftKey, message)
  goOn(() => (chat ? openConversationFromPage(chatHref(chat.projectId, chat.id)) : openNewChat()))
}

const ENDINGS = new Map([
  ['image/svg+xml', 'svg'],
  ['image/jpeg', 'jpg'],
])

function attachmentOf(uri: string): Attachment {
  const head = uri.indexOf(',') + 1
  const mimeType = /^data:([^;,]+)/.exec(uri)?.[1] ?? 'image/png'
  return {
    id: `annotated-${Date.now()}`,
    name: `annotated-screen.${ENDINGS.get(mimeType) ?? 'png'}`,
    mimeType,
    size: Math.floor(((uri.length - head) * 3) / 4),
    uri,
    data: '',
  }
}
