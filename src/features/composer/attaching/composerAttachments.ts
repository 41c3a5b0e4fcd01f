// Adds, prepares, uploads, replaces and removes the attachments of a message that is being written.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { type Attachment, MAX_ATTACHMENTS } from '@/tarn/outgoing/attachments'
import { isForSameComputer } from '@/tarn/outgoing/drafts'
import {
  ATTACHMENT_LOST_TEXT,
  AttachmentLostError,
  deleteSavedContent,
  saveContent,
  withReadableUri,
} from '@/tarn/outgoing/fileStore'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import type { MessageComposition } from '../messageComposition'
import { messageCompositionFor } from '../messageCompositionHooks'
import { withOriginal } from './attachmentFromPhoto'
import { type AttachmentPicker, interruptedPickDraftKey, recoverPick } from './attachmentPickers'
import {
  AttachRefused,
  removeTooLargeFiles,
  showAttachmentLimitDialog,
  truncateToAttachmentLimit,
} from './attachmentSizeLimits'

export function attachFailure(errorToDescribe: unknown): string {
  return errorToDescribe instanceof AttachRefused ? errorToDescribe.message : t(ATTACHMENT_LOST_TEXT)
}

/**
 * Lets the user pick files and attaches them. Errors are shown in a dialog. With `shouldFocus`, the text field gets the
 * focus after the user has picked something.
 */
export async function attach(
  composition: MessageComposition,
  picker: AttachmentPicker,
  shouldFocus = true,
): Promise<void> {
  if (composition.getState().waitingForFiles) return
  const freeSlots = MAX_ATTACHMENTS - composition.attachments.length
  if (freeSlots <= 0) return showAttachmentLimitDialog()
  composition.outgoing.drafts.flushDrafts()
  const work = pickAndAdd(composition, picker, freeSlots, shouldFocus)
  composition.pendingPicks.add(work)
  await work
  composition.pendingPicks.delete(work)
  startAttachmentUploads(composition)
}

/** Resolves to false if a file couldn't be attached although its placeholder was already shown. */
async function pickAndAdd(
  composition: MessageComposition,
  picker: AttachmentPicker,
  freeSlots: number,
  shouldFocus: boolean,
): Promise<boolean> {
  const placeholderIds = new Set<string>()
  const add = (picked: readonly Attachment[]) => {
    // The draft may have received files of an unsent message in the meantime.
    const maxItems = Math.max(0, MAX_ATTACHMENTS - composition.attachments.length)
    const attachments = truncateToAttachmentLimit(picked, maxItems)
    composition.updateAttachments(current => [...current, ...attachments])
    if (shouldFocus && attachments.length > 0) composition.setState({ keyboardRequest: { visible: true } })
  }
  try {
    const onPicked = (placeholders: readonly Attachment[]) => {
      for (const { id } of placeholders) placeholderIds.add(id)
      add(placeholders)
    }
    const picked = await picker(freeSlots, onPicked, composition.draftKey)
    for (const attachment of removeTooLargeFiles(picked)) {
      const saved = await saveContent(composition.outgoing.files, attachment)
      if (!placeholderIds.has(saved.id)) add([saved])
      else if (!replaceAttachment(composition, saved.id, () => saved))
        deleteSavedContent(composition.outgoing.files, [saved])
    }
  } catch (failure) {
    tell(t('Could not attach'), attachFailure(failure))
  }
  const { attachments } = composition
  const available = attachments.filter(({ id, pending }) => !(pending && placeholderIds.has(id)))
  composition.updateAttachments(() => available)
  return available.length === attachments.length
}

/** Returns false if the user has removed the attachment in the meantime. */
function replaceAttachment(
  { attachments, updateAttachments }: MessageComposition,
  id: string,
  update: (attachment: Attachment) => Attachment,
): boolean {
  if (!attachments.some(each => each.id === id)) return false
  updateAttachments(current => current.map(each => (each.id === id ? update(each) : each)))
  return true
}

/**
 * Uploads new attachments while the user is still writing. With `retryFailed`, failed uploads are retried, too: all of
 * them, or only those whose connection broke.
 */
export function startAttachmentUploads(
  composition: MessageComposition,
  retryFailed: boolean | 'connection lost' = false,
): void {
  const { composerOptions, outgoing, attachments } = composition
  if (!composerOptions.connected) return
  for (const attachment of attachments) {
    const state = outgoing.uploads.uploadStateOf(attachment.id)
    const shouldRetry =
      state?.status === 'failed' && (retryFailed === 'connection lost' ? state.isConnectionLost : retryFailed)
    const isDue = state === undefined || shouldRetry
    if (isDue && !attachment.pending && !attachment.uploaded) uploadAttachment(composition, attachment)
  }
}

/** Uploads an attachment, or retries its failed upload. Never rejects: the attachment's chip shows the error. */
export async function uploadAttachment(
  composition: MessageComposition,
  attachment: Attachment,
): Promise<void> {
  const { composerOptions, outgoing } = composition
  if (!composerOptions.uploads) return
  const uploaded = await outgoing.uploads.startUpload(attachment, composerOptions.uploads).catch(() => null)
  if (uploaded) replaceAttachment(composition, attachment.id, current => ({ ...current, uploaded }))
}

export function removeAttachment(composition: MessageComposition, attachment: Attachment): void {
  discardUpload(composition, attachment)
  composition.updateAttachments(current => current.filter(({ id }) => id !== attachment.id))
}

function discardUpload({ outgoing }: MessageComposition, attachment: Attachment): void {
  outgoing.uploads.cancelUpload(attachment)
  deleteSavedContent(outgoing.files, [attachment])
}

/** Replaces a photo's smaller copy by the full-size original, if the user confirms. */
export async function sendOriginal(composition: MessageComposition, resizedPhoto: Attachment): Promise<void> {
  const agrees = await ask({
    title: t('Send the original photo?'),
    message: t('It is sent at full size, so it takes longer to upload.'),
    confirm: t('Send original'),
  })
  if (!agrees) return
  try {
    const original = await saveContent(composition.outgoing.files, await withOriginal(resizedPhoto))
    if (!replaceAttachment(composition, resizedPhoto.id, () => original)) return
    discardUpload(composition, resizedPhoto)
    startAttachmentUploads(composition)
  } catch (failure) {
    tell(t('Could not attach'), plainFailure(failure))
  }
}

/**
 * Updates the URIs of files that were attached before the app was restarted. Removes files that no longer exist, unless
 * they have been uploaded. Files that couldn't be saved stay, so that their failed upload is shown.
 */
export async function refreshAttachmentUris(composition: MessageComposition): Promise<void> {
  const { files } = composition.outgoing
  for (const attachment of composition.attachments) {
    const { id, uri, uploaded, outboxFile } = attachment
    if (!outboxFile) continue
    try {
      const readable = await withReadableUri(files, attachment)
      if (readable.uri !== uri)
        replaceAttachment(composition, id, current => ({ ...current, uri: readable.uri }))
    } catch (failure) {
      if (failure instanceof AttachmentLostError && !uploaded)
        composition.updateAttachments(current => current.filter(each => each.id !== id))
    }
  }
}

/**
 * Attaches the files that the user was picking when the system closed the app, to the draft for which they were picked.
 * If they were lost, or picked for another computer, shows a dialog.
 */
export async function recoverInterruptedAttachments(openComposition: MessageComposition): Promise<void> {
  const draftKey = interruptedPickDraftKey() ?? openComposition.draftKey
  const isForThisComputer = isForSameComputer(draftKey, openComposition.draftKey)
  const composition = isForThisComputer ? messageCompositionFor(draftKey) : openComposition
  const picker: AttachmentPicker = async limit => {
    const { attachments, lost } = await recoverPick(limit)
    if (lost || (attachments.length > 0 && !isForThisComputer))
      throw new AttachRefused(t(ATTACHMENT_LOST_TEXT))
    return attachments
  }
  if (composition.attachments.length < MAX_ATTACHMENTS) await attach(composition, picker, false)
}
