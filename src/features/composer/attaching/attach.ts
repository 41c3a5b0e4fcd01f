// The files of the message being written: added, prepared, uploaded ahead, swapped and taken away.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { type Attachment, MAX_ATTACHMENTS } from '@/tarn/outgoing/attachments'
import { keepContent, LOST_FILE, letGoOf, readable } from '@/tarn/outgoing/keptFiles'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import type { Composition } from '../composition'
import { AttachRefused, tellLimit, withinLimits } from './limits'
import { type Picker, recoverPick } from './pick'
import { withOriginal } from './pictures'

export function attachFailure(failure: unknown): string {
  return failure instanceof AttachRefused ? failure.message : t(LOST_FILE)
}

/** Never rejects: the user is told. With `focus` the field takes the keyboard as soon as something was picked. */
export async function attach(composition: Composition, picker: Picker, focus = true): Promise<void> {
  if (composition.now().waiting) return
  const room = MAX_ATTACHMENTS - composition.attachments.length
  if (room <= 0) return tellLimit()
  composition.outgoing.drafts.flushDrafts()
  const work = pickInto(composition, picker, room, focus)
  composition.attaching.add(work)
  await work
  composition.attaching.delete(work)
  uploadAhead(composition)
}

/** False when something that was shown already can't be attached. */
async function pickInto(
  composition: Composition,
  picker: Picker,
  room: number,
  focus: boolean,
): Promise<boolean> {
  const shown = new Set<string>()
  const add = (attachments: readonly Attachment[]) => {
    composition.changeAttachments(held => [...held, ...attachments].slice(0, MAX_ATTACHMENTS))
    if (focus && attachments.length > 0) composition.change({ keyboard: { wanted: true } })
  }
  try {
    const picked = await picker(room, placeholders => {
      for (const { id } of placeholders) shown.add(id)
      add(placeholders)
    })
    for (const attachment of withinLimits(picked)) {
      const kept = await keepContent(composition.outgoing.files, attachment)
      if (!shown.has(kept.id)) add([kept])
      else if (!replaceAttachment(composition, kept.id, () => kept))
        letGoOf(composition.outgoing.files, [kept])
    }
  } catch (failure) {
    tell(t('Could not attach'), attachFailure(failure))
  }
  const { attachments } = composition
  const there = attachments.filter(({ id, pending }) => !(pending && shown.has(id)))
  composition.changeAttachments(() => there)
  return there.length === attachments.length
}

/** False when it was taken away meanwhile. */
function replaceAttachment(
  { attachments, changeAttachments }: Composition,
  id: string,
  by: (held: Attachment) => Attachment,
): boolean {
  if (!attachments.some(each => each.id === id)) return false
  changeAttachments(held => held.map(each => (each.id === id ? by(each) : each)))
  return true
}

/** What is still to be uploaded travels while the user writes on. With `again` also what failed before. */
export function uploadAhead(composition: Composition, again = false): void {
  const { host, outgoing, attachments } = composition
  if (!host.connected) return
  for (const attachment of attachments) {
    const state = outgoing.uploads.uploadStateOf(attachment.id)?.status
    const isDue = state === undefined || (again && state === 'failed')
    if (isDue && !attachment.pending && !attachment.uploaded) upload(composition, attachment)
  }
}

/** Also tries a failed one again. A failure shows on its chip. */
export async function upload(composition: Composition, attachment: Attachment): Promise<void> {
  const { host, outgoing } = composition
  if (!host.uploads) return
  const uploaded = await outgoing.uploads.startUpload(attachment, host.uploads).catch(() => null)
  if (uploaded) replaceAttachment(composition, attachment.id, held => ({ ...held, uploaded }))
}

export function removeAttachment(composition: Composition, attachment: Attachment): void {
  drop(composition, attachment)
  composition.changeAttachments(held => held.filter(({ id }) => id !== attachment.id))
}

function drop({ host, outgoing }: Composition, attachment: Attachment): void {
  const { id, uploaded } = attachment
  // One that came back with its draft is known to the computer alone.
  if (uploaded && !outgoing.uploads.uploadStateOf(id)) host.uploads?.cancel(uploaded)
  outgoing.uploads.cancelUpload(id)
  letGoOf(outgoing.files, [attachment])
}

/** Takes the full-size picture in place of its copy. */
export async function sendOriginal(composition: Composition, attachment: Attachment): Promise<void> {
  const agrees = await ask({
    title: t('Send the original photo?'),
    message: t('It is sent at full size, so it takes longer to upload.'),
    confirm: t('Send original'),
  })
  if (!agrees) return
  try {
    const original = await keepContent(composition.outgoing.files, await withOriginal(attachment))
    if (!replaceAttachment(composition, attachment.id, () => original)) return
    drop(composition, attachment)
    uploadAhead(composition)
  } catch (failure) {
    tell(t('Could not attach'), plainFailure(failure))
  }
}

/** Files that came back with their draft can be read at other addresses now, or are gone. */
export async function findFilesAgain(composition: Composition): Promise<void> {
  const { files } = composition.outgoing
  for (const attachment of composition.attachments) {
    const { id, uploaded } = attachment
    const found = await readable(files, attachment).catch(() => null)
    if (found && found.uri !== attachment.uri)
      replaceAttachment(composition, id, held => ({ ...held, uri: found.uri }))
    if (!found && !uploaded) composition.changeAttachments(held => held.filter(each => each.id !== id))
  }
}

/** What was being picked when the system ended the app arrives now, or the user hears that it was lost. */
export async function recover(composition: Composition): Promise<void> {
  const picker: Picker = async limit => {
    const { attachments, lost } = await recoverPick(limit)
    if (lost) throw new AttachRefused(t(LOST_FILE))
    return attachments
  }
  if (composition.attachments.length < MAX_ATTACHMENTS) await attach(composition, picker, false)
}
