// Sends the composer's message exactly once, after its files are ready. The message always goes to the chat in which
// the user pressed send.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { formatMention } from '@/i18n/names'
import { hasMouse } from '@/platform/mouse'
import { type Attachment, MAX_ATTACHMENTS } from '@/tarn/outgoing/attachments'
import { deleteSavedContent } from '@/tarn/outgoing/fileStore'
import { MessageRefusedError } from '@/tarn/outgoing/outbox'
import {
  decideSend,
  holdReason,
  type MessageSendConditions,
  type SendDecision,
} from '@/tarn/outgoing/sendDecision'
import { UploadCancelled } from '@/tarn/outgoing/uploads'
import { currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { quoted } from '@/tarn/words/prependQuote'
import { type FormatTitle, tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { guardNavigation, type NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'
import { clearQuote, quoteInto, readInbox } from './api/composerInbox'
import {
  type ComposerOptions,
  createHideKeyboardRequest,
  findApp,
  isSameMention,
  type MentionChip,
  type MessageComposition,
} from './messageComposition'
import { parseSlashCommandName } from './slash/slashCommands'

export async function sendComposedMessage(composition: MessageComposition): Promise<void> {
  const ifStillHere = guardNavigation()
  const optionsAtPress = composition.composerOptions
  const formatTitle = optionsAtPress.trackTitle?.()
  const pairingAtPress = currentPairingScope()
  const atPress = readContent(composition)
  const isPreparing = composition.attachments.some(({ pending }) => pending)
  if (!composition.getState().waitingForFiles && isPreparing) {
    // The app opens the new chat as soon as the files are ready. Hide the keyboard now, so that this doesn't interrupt
    // the user's typing.
    if (optionsAtPress.onChatStarted) composition.setState({ keyboardRequest: createHideKeyboardRequest() })
    const prepared = await composition.waitForFiles(Promise.all(composition.pendingPicks))
    // Don't send the message if a file couldn't be attached, because the text may be about that file. The user has
    // already seen an error.
    if (prepared.includes(false)) return
  }
  let decision = decideSend(sendConditionsOf(composition))
  if (decision.do === 'upload-then-send') {
    if (!(await uploadAttachments(composition, formatTitle))) return
    decision = decideSend({ ...sendConditionsOf(composition), uploads: 'none' })
  }
  // If the phone has switched to another computer since the user pressed send, leave the message in the first
  // computer's draft.
  if (currentPairingScope() !== pairingAtPress) return
  if (decision.do === 'none') return
  if (decision.do === 'hold') {
    composition.outgoing.drafts.flushDrafts()
    return tell(t('Not sent yet'), holdReason(decision.reason))
  }
  const { sent, next } = divideContent(atPress, readContent(composition))
  // A command that was typed since then belongs to the next message.
  if (next.text === '' && (await runTypedCommand(composition, ifStillHere, formatTitle))) return
  await submit(composition, decision, { optionsAtPress, sent, next, ifStillHere, formatTitle })
}

function sendConditionsOf(composition: MessageComposition): MessageSendConditions {
  const { composerOptions, attachments, outgoing } = composition
  const states = attachments.map(({ id, pending, uploaded }) => {
    if (uploaded) return 'done'
    return (!pending && outgoing.uploads.uploadStateOf(id)?.status) || 'uploading'
  })
  const worstState = (['failed', 'uploading', 'done'] as const).find(state => states.includes(state))
  return {
    content: removeInvisibleCharacters(composition.text).trim() !== '' || attachments.length > 0,
    errorShown: composerOptions.blocked,
    tooManyFiles: attachments.length > MAX_ATTACHMENTS,
    online: composerOptions.connected,
    sendsOffline: composerOptions.sendsOffline ?? false,
    waitingForUploads: composition.getState().waitingForFiles,
    uploads: (composerOptions.uploads && worstState) ?? 'none',
    queues: composerOptions.queues ?? false,
    canQueue: composerOptions.onQueue !== undefined,
  }
}

/** Returns false if an upload failed, or if the user removed an attachment in the meantime. */
async function uploadAttachments(
  composition: MessageComposition,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const { composerOptions, attachments, outgoing } = composition
  if (!composerOptions.uploads) return true
  try {
    const uploaded = await composition.waitForFiles(
      outgoing.uploads.ensureUploaded(attachments, composerOptions.uploads),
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

/**
 * If the text is only a command that the phone handles, runs the command. Attachments and mentions stay in the
 * composer.
 */
async function runTypedCommand(
  composition: MessageComposition,
  ifStillHere: NavigateIfStillOnPage,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const name = parseSlashCommandName(composition.text.trim())
  return name !== null && runSlashCommand(composition, name, ifStillHere, formatTitle)
}

/** Resolves to true if the phone handled the command, even if the command failed. */
export async function runSlashCommand(
  composition: MessageComposition,
  name: string,
  ifStillHere: NavigateIfStillOnPage,
  formatTitle?: FormatTitle,
): Promise<boolean> {
  const { text, runningCommands } = composition
  // On a phone, the command stays in the field while it runs, so the user may tap again.
  if (runningCommands.has(name)) return true
  const running = composition.composerOptions.onSlashCommand?.(name, ifStillHere)
  if (!running) return false
  runningCommands.add(name)
  // With a mouse, the user continues typing immediately. Clear the field first, so that the new text becomes the next
  // message.
  const clearsFirst = hasMouse()
  if (clearsFirst) composition.setText('')
  try {
    await running
    haptics.send()
    composition.setState({ dismissedCommandStart: null })
    // The command may have taken some time. Don't clear the field if the user has started the next message in the
    // meantime.
    if (clearsFirst || composition.text !== text) return true
    composition.setText('')
    composition.outgoing.drafts.flushDrafts()
    composition.setState({ keyboardRequest: createHideKeyboardRequest() })
  } catch (failure) {
    if (clearsFirst && composition.text === '') composition.setText(text)
    tell(t('Couldn’t send'), plainFailure(failure), formatTitle)
  } finally {
    runningCommands.delete(name)
  }
  return true
}

/** A message and its separate parts, which are restored if sending fails. */
interface MessageParts {
  readonly message: string
  readonly typedText: string
  readonly chips: readonly MentionChip[]
  readonly quote: string | null
  readonly attachments: readonly Attachment[]
}

/** The composer's content without its attachments. */
type WrittenContent = Pick<MessageParts, 'chips' | 'quote'> & { readonly text: string }

const readContent = (composition: MessageComposition): WrittenContent => ({
  text: composition.text,
  chips: composition.getState().chips,
  quote: readInbox(composition.composerOptions.inboxKey).quote,
})

/**
 * The message is what the composer contained when the user pressed send, without the mentions and the quote that the
 * user has removed since. Everything newer is the next message. But if the user has changed the text that was being
 * sent, for example to correct it, the complete content is sent.
 */
function divideContent(atPress: WrittenContent, now: WrittenContent) {
  if (!now.text.startsWith(atPress.text)) return { sent: now, next: { text: '', chips: [], quote: null } }
  return {
    sent: {
      text: atPress.text,
      chips: atPress.chips.filter(chip => now.chips.some(other => isSameMention(chip, other))),
      quote: now.quote && atPress.quote,
    },
    next: {
      text: now.text.slice(atPress.text.length).trimStart(),
      // If the user has mentioned the same thing again since, its chip is a new object.
      chips: now.chips.filter(chip => !atPress.chips.includes(chip)),
      quote: now.quote === atPress.quote ? null : now.quote,
    },
  }
}

function composeMessage(
  composition: MessageComposition,
  { text, chips, quote }: WrittenContent,
): MessageParts {
  // Pasted text may contain invisible characters. Send the agent only what the user could see.
  const typed = removeInvisibleCharacters(text).trim()
  const names = chips.flatMap(({ label }) =>
    composition.isNameMentionedIn(typed, label) ? [] : formatMention(label),
  )
  const body = [...names, typed].filter(Boolean).join(' ')
  return {
    message: quote === null ? body : quoted(quote, body),
    typedText: typed,
    chips,
    quote,
    attachments: composition.attachments,
  }
}

interface SendContext {
  optionsAtPress: ComposerOptions
  sent: WrittenContent
  next: WrittenContent
  ifStillHere: NavigateIfStillOnPage
  formatTitle?: FormatTitle
}

async function submit(
  composition: MessageComposition,
  decision: SendDecision,
  { optionsAtPress, sent, next, ifStillHere, formatTitle }: SendContext,
): Promise<void> {
  const { outgoing } = composition
  const composerOptions =
    composition.composerOptions.newChatTarget === optionsAtPress.newChatTarget
      ? composition.composerOptions
      : optionsAtPress
  const parts = composeMessage(composition, sent)
  const { message, attachments } = parts
  // The user may have removed the only photo, and already be writing the next message.
  if (!parts.typedText && attachments.length === 0) return
  // `mentionedApp` is the app that the user chose last, which may belong to the next message.
  const app = findApp(next.chips) ? findApp(sent.chips) : composition.mentionedApp
  const queues = decision.do === 'queue'
  const onSubmit = (queues && composerOptions.onQueue) || composerOptions.onSend
  haptics.send()
  // Clear the draft in the same transaction that adds the message to the outbox or the queue, so that the message can't
  // be lost or sent twice.
  const submission = outgoing.store.transaction(async () => {
    composition.startNextMessage(parts.typedText, next)
    if (composerOptions.inboxKey && next.quote === null) clearQuote(composerOptions.inboxKey)
    const accepted = onSubmit(message, attachments, ...(app ? ([app.mention] as const) : []))
    ifStillHere(() => composerOptions.onChatStarted?.())
    await accepted
  })
  try {
    await submission
    // Keep the files, because the outbox and the queue still need them.
    if (queues || composerOptions.sendsOffline) return
    for (const { id } of attachments) outgoing.uploads.forgetUpload(id)
    deleteSavedContent(outgoing.files, attachments)
  } catch (failure) {
    restoreMessage(composition, parts, failure instanceof MessageRefusedError ? failure.text : null)
    tell(t('Message not sent'), plainFailure(failure), formatTitle)
  }
}

/**
 * Puts an unsent message back into the composer, before any newer text. `restoredText` is the message's text if the
 * draft already contains it again, otherwise null.
 */
function restoreMessage(
  composition: MessageComposition,
  parts: MessageParts,
  restoredText: string | null,
): void {
  const { outgoing, draftKey, composerOptions } = composition
  const { typedText, chips, quote, attachments } = parts
  const message = (restoredText ?? parts.message).trim()
  outgoing.store.transaction(() => {
    if (restoredText === null) {
      // If the message was sent in image mode, the chat has just turned on this mode again.
      const meanings = { '.meaning': outgoing.drafts.readSerializedDraftOptions(draftKey) }
      outgoing.drafts.restoreToDraft(draftKey, { text: message, attachments, meanings })
    }
    const { text } = composition
    if (!text.startsWith(message)) return
    const typedSince = text.slice(message.length).trim()
    const currentQuote = readInbox(composerOptions.inboxKey).quote
    // If the user has quoted something else since, the earlier quote stays in the text.
    const hasOtherQuote = quote !== null && currentQuote !== null && currentQuote !== quote
    composition.setText([hasOtherQuote ? message : typedText, typedSince].filter(Boolean).join('\n\n'))
    composition.setState({ chips: [...chips, ...composition.getState().chips] })
    if (quote !== null && composerOptions.inboxKey && currentQuote === null)
      quoteInto(composerOptions.inboxKey, quote)
    outgoing.drafts.flushDrafts()
  })
}
