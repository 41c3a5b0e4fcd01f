// The way of a message out of the composer: it waits for its files, is decided on, leaves the field, and is handed
// over exactly once. All of it happens in the chat in which send was pressed.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { formatMention } from '@/i18n/names'
import { removeInvisibleCharacters } from '@/i18n/visibleText'
import { hasMouse } from '@/platform/mouse'
import type { ChatApp } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { deleteSavedContent } from '@/tarn/outgoing/fileStore'
import { MessageRefusedError } from '@/tarn/outgoing/outbox'
import { decideSend, holdReason, type SendConditions, type SendDecision } from '@/tarn/outgoing/sendDecision'
import { UploadCancelled } from '@/tarn/outgoing/uploads'
import { currentPairingScope } from '@/tarn/pairing/pairingScope'
import { quoted } from '@/tarn/words/quotes'
import { type FormatTitle, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { guardNavigation, type NavigateIfStillOnPage } from '@/ui/navigation/guardNavigation'
import {
  type ComposerHostScreen,
  keyboardVisibilityAfterSending,
  type MentionChip,
  type MessageComposition,
} from './messageComposition'
import { clearQuote, quoteInto, readInbox } from './seams/composerInbox'
import { parseSlashCommandName } from './slash/slashCommands'

export async function sendComposition(composition: MessageComposition): Promise<void> {
  const ifStillHere = guardNavigation()
  const hostAtPress = composition.host
  const formatTitle = hostAtPress.trackTitle?.()
  const pairingAtPress = currentPairingScope()
  const textAtPress = composition.text
  const isPreparing = composition.attachments.some(({ pending }) => pending)
  if (!composition.getState().waitingForFiles && isPreparing) {
    // Whoever typed on would be led to the new chat in mid-word. Beside a mouse his words go along.
    if (hostAtPress.onChatStarted) composition.setState({ keyboardRequest: keyboardVisibilityAfterSending() })
    const prepared = await composition.waitForFiles(Promise.all(composition.pendingPicks))
    // The user was told. Without the picture that it is about, the message would say something else.
    if (prepared.includes(false)) return
  }
  let decision = decideSend(sendFacts(composition))
  if (decision.do === 'upload-then-send') {
    if (!(await uploadAttachments(composition, formatTitle))) return
    decision = decideSend({ ...sendFacts(composition), uploads: 'none' })
  }
  // The phone has moved to another computer. The message stays in its draft, where the first one's chats are.
  if (currentPairingScope() !== pairingAtPress) return
  if (decision.do === 'none') return
  if (decision.do === 'hold') {
    composition.outgoing.drafts.flushDrafts()
    return tell(t('Not sent yet'), holdReason(decision.reason))
  }
  if (await runTypedCommand(composition, ifStillHere, formatTitle)) return
  await submit(composition, decision, {
    hostAtPress,
    textAtPress,
    ifStillHere,
    formatTitle,
  })
}

function sendFacts(composition: MessageComposition): SendConditions {
  const { host, attachments, outgoing } = composition
  const states = attachments.map(({ id, pending, uploaded }) => {
    if (uploaded) return 'done'
    return (!pending && outgoing.uploads.uploadStateOf(id)?.status) || 'uploading'
  })
  const worstState = (['failed', 'uploading', 'done'] as const).find(state => states.includes(state))
  return {
    content: removeInvisibleCharacters(composition.text).trim() !== '' || attachments.length > 0,
    errorShown: host.blocked,
    online: host.connected,
    sendsOffline: host.sendsOffline ?? false,
    waitingForUploads: composition.getState().waitingForFiles,
    uploads: (host.uploads && worstState) ?? 'none',
    queues: host.queues ?? false,
    canQueue: host.onQueue !== undefined,
  }
}

/** False when a file could not be uploaded, or was taken away meanwhile. */
async function uploadAttachments(
  composition: MessageComposition,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const { host, attachments, outgoing } = composition
  if (!host.uploads) return true
  try {
    const uploaded = await composition.waitForFiles(
      outgoing.uploads.ensureUploaded(attachments, host.uploads),
    )
    const uploadedById = new Map(uploaded.map(attachment => [attachment.id, attachment]))
    composition.updateAttachments(current =>
      current.map(attachment => uploadedById.get(attachment.id) ?? attachment),
    )
    return true
  } catch (failure) {
    if (!(failure instanceof UploadCancelled))
      tell(t("Couldn't upload an attachment"), plainFailure(failure), formatTitle)
    return false
  }
}

/** A text that is a command and nothing else may be for the phone. Files and chips stay for the next message. */
async function runTypedCommand(
  composition: MessageComposition,
  ifStillHere: NavigateIfStillOnPage,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const name = parseSlashCommandName(composition.text.trim())
  return name !== null && runSlashCommand(composition, name, ifStillHere, formatTitle)
}

/** True when nothing is left to do: the command ran, or the user was told why not. */
export async function runSlashCommand(
  composition: MessageComposition,
  name: string,
  ifStillHere: NavigateIfStillOnPage,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const { text } = composition
  const running = composition.host.onSlashCommand?.(name, ifStillHere)
  if (!running) return false
  // Beside a mouse one types on at once, and what is typed is the next message.
  const clearsFirst = hasMouse()
  if (clearsFirst) composition.setText('')
  try {
    await running
    haptics.send()
    composition.setState({ dismissedCommandStart: null })
    // The computer may have taken its time, and the user may be writing the next message.
    if (clearsFirst || composition.text !== text) return true
    composition.setText('')
    composition.outgoing.drafts.flushDrafts()
    composition.setState({ keyboardRequest: keyboardVisibilityAfterSending() })
  } catch (failure) {
    if (clearsFirst && composition.text === '') composition.setText(text)
    tell(t('Couldn’t send'), plainFailure(failure), formatTitle)
  }
  return true
}

/** A message with the parts that it was made of. */
interface MessageParts {
  readonly message: string
  readonly typedText: string
  readonly chips: readonly MentionChip[]
  readonly quote: string | null
  readonly app: ChatApp | null
  readonly attachments: readonly Attachment[]
}

function composeMessage(composition: MessageComposition, text: string): MessageParts {
  // Whoever wrote it, or where it was copied: an agent gets what the user saw.
  const typed = removeInvisibleCharacters(text).trim()
  const { chips } = composition.getState()
  const { quote } = readInbox(composition.host.inboxKey)
  const names = chips.flatMap(({ label }) =>
    composition.isNameMentionedIn(typed, label) ? [] : formatMention(label),
  )
  const body = [...names, typed].filter(Boolean).join(' ')
  return {
    message: quote === null ? body : quoted(quote, body),
    typedText: typed,
    chips,
    quote,
    app: composition.mentionedApp,
    attachments: composition.attachments,
  }
}

interface SendContext {
  hostAtPress: ComposerHostScreen
  textAtPress: string
  ifStillHere: NavigateIfStillOnPage
  formatTitle?: FormatTitle
}

async function submit(
  composition: MessageComposition,
  decision: SendDecision,
  { hostAtPress, textAtPress, ifStillHere, formatTitle }: SendContext,
): Promise<void> {
  const { outgoing } = composition
  // What was typed on while the files were got ready is the beginning of the next message.
  const { text } = composition
  const typedSince = text.startsWith(textAtPress) ? text.slice(textAtPress.length) : ''
  const host = composition.host.newChatTarget === hostAtPress.newChatTarget ? composition.host : hostAtPress
  const parts = composeMessage(composition, text.slice(0, text.length - typedSince.length))
  const { message, attachments, app } = parts
  const queues = decision.do === 'queue'
  const onSubmit = (queues && host.onQueue) || host.onSend
  haptics.send()
  // The message leaves the draft in the same write in which it enters the outbox or the queue.
  const submission = outgoing.store.transaction(async () => {
    const hasNewText = typedSince.trim() !== ''
    composition.clearAfterSending(parts.typedText, hasNewText)
    if (hasNewText) {
      composition.setText(typedSince.trimStart())
      // It had been saved with what leaves now.
      outgoing.drafts.flushDrafts()
    }
    if (host.inboxKey) clearQuote(host.inboxKey)
    const accepted = onSubmit(message, attachments, ...(app ? ([app.mention] as const) : []))
    ifStillHere(() => host.onChatStarted?.())
    await accepted
  })
  try {
    await submission
    // Outbox and queue still need the files.
    if (queues || host.sendsOffline) return
    for (const { id } of attachments) outgoing.uploads.forgetUpload(id)
    deleteSavedContent(outgoing.files, attachments)
  } catch (failure) {
    restoreMessage(composition, parts, failure instanceof MessageRefusedError ? failure.text : null)
    tell(t('Message not sent'), plainFailure(failure), formatTitle)
  }
}

/** Puts the message back before what was written since, unless it is `restoredText` already, and takes it apart again. */
function restoreMessage(
  composition: MessageComposition,
  parts: MessageParts,
  restoredText: string | null,
): void {
  const { outgoing, draftKey, host } = composition
  const { typedText, chips, quote, app, attachments } = parts
  const message = (restoredText ?? parts.message).trim()
  outgoing.store.transaction(() => {
    if (restoredText === null) outgoing.drafts.restoreToDraft(draftKey, { text: message, attachments })
    const { text } = composition
    if (!text.startsWith(message)) return
    const typedSince = text.slice(message.length).trim()
    composition.setText([typedText, typedSince].filter(Boolean).join('\n\n'))
    composition.setState({ chips: [...chips, ...composition.getState().chips] })
    if (app && !composition.mentionedApp) composition.setChosenApp(app)
    if (quote !== null && host.inboxKey && readInbox(host.inboxKey).quote === null)
      quoteInto(host.inboxKey, quote)
    outgoing.drafts.flushDrafts()
  })
}
