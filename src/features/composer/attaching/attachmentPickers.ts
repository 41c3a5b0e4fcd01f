// What the user picks with the system's own screens becomes attachments. They show at once and are prepared one
// after the other: eight large photos at a time are more than a phone can hold.

import { t } from '@/i18n'
import { appFileStorage } from '@/platform/appFileStorage'
import { clipboard } from '@/platform/clipboard'
import { chooseFiles, type PickedFile } from '@/platform/documentPicker'
import type { InsertedFile } from '@/platform/pasteAndDrop'
import { type PickedPhoto, photoPicker } from '@/platform/photoPicker'
import { linkingApi } from '@/platform/platformLinks'
import { randomUuid } from '@/platform/random'
import { store } from '@/platform/store'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { ATTACHMENT_LOST_TEXT } from '@/tarn/outgoing/fileStore'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { permissionStep } from '../../sessions/choice/accessModes'
import { defaultPhotoName, fromPhoto } from './attachedPhotos'
import {
  AttachRefused,
  isHeic,
  mimeFor,
  removeTooLargeFiles,
  truncateToAttachmentLimit,
} from './attachmentLimits'

/** Resolves to nothing when the user chose nothing. `onPicked` hears what was chosen before it is prepared. */
export type AttachmentPicker = (
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
) => Promise<Attachment[]>

type PickerKind = 'photos' | 'camera' | 'files'

/** There while a system picker is open: found at start, the app was ended meanwhile. */
const OPEN_PICKER_KEY = 'tarn.mobile.pickOpen'

async function runPicker<Result>(kind: PickerKind, open: () => Promise<Result>): Promise<Result> {
  storeOpenPicker(kind)
  try {
    return await open()
  } finally {
    storeOpenPicker(null)
  }
}

function storeOpenPicker(kind: PickerKind | null): void {
  try {
    if (kind) store.set(OPEN_PICKER_KEY, kind)
    else store.remove(OPEN_PICKER_KEY)
  } catch {
    // Then a pick that outlives the app is lost.
  }
}

export const pickPhotos: AttachmentPicker = async (limit, onPicked) =>
  preparePhotos(await runPicker('photos', () => photoPicker.choose(limit)), limit, onPicked)

export const takePhoto: AttachmentPicker = async (limit, onPicked) => {
  if (!(await photoPicker.requestCameraPermission()).granted) {
    throw new AttachRefused(t("Allow camera access in your phone's settings to take a photo."))
  }
  return preparePhotos(await runPicker('camera', photoPicker.take), limit, onPicked)
}

async function preparePhotos(
  photos: readonly PickedPhoto[],
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
): Promise<Attachment[]> {
  const chosen = truncateToAttachmentLimit(photos, limit).map(photo => ({ photo, id: randomUuid() }))
  if (chosen.length > 0) onPicked(chosen.map(({ photo, id }) => photoPlaceholder(photo, id)))
  return readAttachments(
    chosen.map(({ photo, id }) => ({ name: photo.fileName, read: () => fromPhoto(photo, { id }) })),
  )
}

function photoPlaceholder({ uri, mimeType, fileName, fileSize = 0 }: PickedPhoto, id: string): Attachment {
  const type = mimeFor(fileName ?? '', mimeType)
  return {
    id,
    name: fileName ?? defaultPhotoName(type),
    mimeType: sentMimeType(type),
    size: fileSize,
    uri,
    data: '',
    pending: true,
  }
}

const sentMimeType = (mimeType: string) => (isHeic(mimeType) ? 'image/jpeg' : mimeType)

export const pickFiles: AttachmentPicker = async (limit, onPicked) =>
  prepareFiles(await runPicker('files', chooseFiles), limit, onPicked)

/** What was pasted or dropped. */
export const createPastedOrDroppedFilesPicker =
  (insertedFiles: readonly InsertedFile[]): AttachmentPicker =>
  async (limit, onPicked) => {
    const picked = insertedFiles.filter(({ isFolder }) => !isFolder)
    if (picked.length < insertedFiles.length)
      tell(t('Could not attach'), t('You can attach files, but not folders.'))
    return prepareFiles(
      picked.map(file => ({ ...file, name: file.name || PASTED_IMAGE_NAME })),
      limit,
      onPicked,
    )
  }

async function prepareFiles(
  picked: readonly PickedFile[],
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
): Promise<Attachment[]> {
  const measured = await mapSequentially(
    truncateToAttachmentLimit(picked, limit),
    async ({ uri, name, mimeType, size }) => ({
      id: randomUuid(),
      uri,
      name,
      mimeType: mimeFor(name, mimeType),
      // Measured where the source does not tell, or a film would pass as empty.
      size: size ?? (await appFileStorage.sizeOf(uri)) ?? 0,
      data: '',
    }),
  )
  // A picture of this kind is sent as a smaller copy.
  const sendable = new Set(removeTooLargeFiles(measured.filter(({ mimeType }) => !isHeic(mimeType))))
  const chosen = measured.filter(file => isHeic(file.mimeType) || sendable.has(file))
  if (chosen.length > 0) {
    onPicked(chosen.map(file => ({ ...file, mimeType: sentMimeType(file.mimeType), pending: true })))
  }
  return readAttachments(chosen.map(file => ({ name: file.name, read: () => sendableCopy(file) })))
}

async function sendableCopy(file: Attachment): Promise<Attachment> {
  const { id, uri, mimeType, name, size } = file
  if (!isHeic(mimeType)) return file
  const photo = { uri, width: 0, height: 0, mimeType, fileName: name, fileSize: size }
  return fromPhoto(photo, { id, keepOriginal: false })
}

const PASTED_IMAGE_NAME = 'Pasted image.png'

export const pasteImage: AttachmentPicker = async () => {
  const picture = await clipboard.readPicture()
  if (!picture) throw new AttachRefused(t("There's no image on the clipboard to paste."))
  const outboxFile = `pasted-${randomUuid()}.png`
  await appFileStorage.save(outboxFile, picture.dataUrl)
  const uri = (await appFileStorage.uriOf(outboxFile)) ?? picture.dataUrl
  const photo = {
    uri,
    width: picture.width,
    height: picture.height,
    mimeType: 'image/png',
    fileName: PASTED_IMAGE_NAME,
    fileSize: (await appFileStorage.sizeOf(uri)) ?? undefined,
  }
  try {
    const attachment = await fromPhoto(photo, { keepOriginal: false })
    if (attachment.uri === uri) return [{ ...attachment, outboxFile }]
    await appFileStorage.remove(outboxFile)
    return [attachment]
  } catch (failure) {
    await appFileStorage.remove(outboxFile)
    throw failure
  }
}

/** Settles with the user whether the camera may be used. */
export async function cameraAllowed(): Promise<boolean> {
  const step = permissionStep(await photoPicker.getCameraPermission())
  if (step === 'go') return true
  if (step === 'explain') {
    const agrees = await ask({
      title: t('Use the camera?'),
      message: t('Tarn uses the camera only when you take a photo for a chat.'),
      confirm: t('Continue'),
    })
    if (!agrees) return false
    if ((await photoPicker.requestCameraPermission()).granted) return true
  }
  const opensSettings = await ask({
    title: t('The camera is off for Tarn'),
    message: t("To take photos here, turn on the camera for Tarn in your phone's Settings."),
    confirm: t('Open Settings'),
  })
  if (opensSettings) linkingApi.openPhoneSettings().catch(() => {})
  return false
}

interface RecoveredPick {
  attachments: Attachment[]
  /** Something was being picked, and it did not come. */
  lost: boolean
}

let hasRecovered = false

/** What a picker delivered after the system had ended the app behind it. Asked once: later picks are of this run. */
export async function recoverPick(limit: number): Promise<RecoveredPick> {
  const kind = hasRecovered ? null : readOpenPicker()
  hasRecovered = true
  if (!kind) return { attachments: [], lost: false }
  storeOpenPicker(null)
  const photos = kind === 'files' ? null : await photoPicker.recoverPending().catch(() => null)
  if (!photos) return { attachments: [], lost: true }
  const found = photos.slice(0, limit).map(photo => ({ name: photo.fileName, read: () => fromPhoto(photo) }))
  return { attachments: await readAttachments(found), lost: false }
}

function readOpenPicker(): string | null {
  try {
    return store.get(OPEN_PICKER_KEY)
  } catch {
    return null
  }
}

/** What can't be read is told by its name, and costs nothing that was chosen with it. */
async function readAttachments(
  chosen: readonly { name?: string | null; read: () => Promise<Attachment> }[],
): Promise<Attachment[]> {
  const failures: string[] = []
  const found = await mapSequentially(chosen, ({ name, read }) =>
    read().catch((failure: unknown) => {
      const lost = name ? t('{name} could not be read. Choose it again.', { name }) : t(ATTACHMENT_LOST_TEXT)
      failures.push(failure instanceof AttachRefused ? failure.message : lost)
      return null
    }),
  )
  if (failures.length > 0) tell(t('Could not attach'), failures.join('\n'))
  return found.filter(each => each !== null)
}

async function mapSequentially<From, To>(
  list: readonly From[],
  transform: (each: From) => Promise<To>,
): Promise<To[]> {
  const results: To[] = []
  for (const each of list) results.push(await transform(each))
  return results
}
