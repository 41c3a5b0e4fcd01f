// Turns picked photos and files into attachments. The files are prepared one by one, because eight large photos at once
// can exceed a phone's memory.

import { t } from '@/i18n'
import { attachmentStorage } from '@/platform/attachmentStorage'
import { clipboard } from '@/platform/clipboard'
import { currentBrowserWindow } from '@/platform/currentBrowserWindow'
import { chooseFiles, type PickedFile } from '@/platform/documentPicker'
import { linkingApi } from '@/platform/linkingApi'
import type { InsertedFile } from '@/platform/pasteAndDrop'
import { type PickedPhoto, photoPicker } from '@/platform/photoPicker'
import { randomUuid } from '@/platform/random'
import { canReadHeic } from '@/platform/resizedCopy'
import { appKeyValueStore } from '@/platform/store'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { ATTACHMENT_LOST_TEXT } from '@/tarn/outgoing/fileStore'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { permissionStep } from '../../sessions/choice/agentAccessModes'
import { defaultPhotoName, fromPhoto } from './attachmentFromPhoto'
import {
  AttachRefused,
  isHeic,
  mimeFor,
  removeTooLargeFiles,
  truncateToAttachmentLimit,
} from './attachmentSizeLimits'

/**
 * Lets the user pick up to `limit` files for a draft. Resolves to an empty array if the user cancels. `onPicked`
 * receives placeholders before the files are prepared.
 */
export type AttachmentPicker = (
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
  draftKey: string,
) => Promise<Attachment[]>

type PickerKind = 'photos' | 'camera' | 'files'

/**
 * Storage key that exists only while a system picker is open. If the app finds it at startup, the system closed the app
 * while the user was picking.
 */
const OPEN_PICKER_KEY = 'tarn.mobile.pickOpen'
/** The draft for which that picker was opened. */
const OPEN_PICKER_DRAFT_KEY = 'tarn.mobile.pickDraft'
/** The browser window in which that picker was opened. */
const OPEN_PICKER_WINDOW_KEY = 'tarn.mobile.pickWindow'

async function runPicker<Result>(
  kind: PickerKind,
  draftKey: string,
  open: () => Promise<Result>,
): Promise<Result> {
  storeOpenPicker({ kind, draftKey })
  try {
    return await open()
  } finally {
    storeOpenPicker(null)
  }
}

function storeOpenPicker(picker: { kind: PickerKind; draftKey: string } | null): void {
  try {
    if (picker) {
      appKeyValueStore.set(OPEN_PICKER_WINDOW_KEY, currentBrowserWindow.currentWindowId())
      appKeyValueStore.set(OPEN_PICKER_DRAFT_KEY, picker.draftKey)
      appKeyValueStore.set(OPEN_PICKER_KEY, picker.kind)
    } else {
      appKeyValueStore.remove(OPEN_PICKER_KEY)
      appKeyValueStore.remove(OPEN_PICKER_DRAFT_KEY)
      appKeyValueStore.remove(OPEN_PICKER_WINDOW_KEY)
    }
  } catch {
    // Continue without storage. The only disadvantage is that a pick can't be recovered if the system closes the app.
  }
}

export const pickPhotos: AttachmentPicker = async (limit, onPicked, draftKey) =>
  preparePhotos(await runPicker('photos', draftKey, () => photoPicker.choose(limit)), limit, onPicked)

export const takePhoto: AttachmentPicker = async (limit, onPicked, draftKey) => {
  if (!(await photoPicker.requestCameraPermission()).granted) {
    throw new AttachRefused(t("Allow camera access in your phone's settings to take a photo."))
  }
  return preparePhotos(await runPicker('camera', draftKey, photoPicker.take), limit, onPicked)
}

async function preparePhotos(
  photos: readonly PickedPhoto[],
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
): Promise<Attachment[]> {
  const chosen = truncateToAttachmentLimit(photos, limit).map(photo => ({ photo, id: randomUuid() }))
  if (chosen.length > 0) onPicked(chosen.map(({ photo, id }) => photoPlaceholder(photo, id)))
  return prepareAttachments(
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

export const pickFiles: AttachmentPicker = async (limit, onPicked, draftKey) =>
  prepareFiles(await runPicker('files', draftKey, chooseFiles), limit, onPicked)

export const createPasteOrDropPicker =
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
      // If the source doesn't provide a size, measure the file. Otherwise a large video would count as 0 bytes and pass
      // the size limit.
      size: size ?? (await attachmentStorage.sizeOf(uri)) ?? 0,
      data: '',
    }),
  )
  // Don't check HEIC images yet: they are converted to JPEG, and the size of the copy is checked.
  const filesWithinLimit = new Set(removeTooLargeFiles(measured.filter(({ mimeType }) => !isHeic(mimeType))))
  const chosen = measured.filter(file => isHeic(file.mimeType) || filesWithinLimit.has(file))
  if (chosen.length > 0) {
    onPicked(chosen.map(file => ({ ...file, mimeType: sentMimeType(file.mimeType), pending: true })))
  }
  return prepareAttachments(chosen.map(file => ({ name: file.name, read: () => convertIfHeic(file) })))
}

async function convertIfHeic(file: Attachment): Promise<Attachment> {
  const { id, uri, mimeType, name, size } = file
  if (!isHeic(mimeType)) return file
  const photo = { uri, width: 0, height: 0, mimeType, fileName: name, fileSize: size }
  return fromPhoto(photo, { id, keepOriginal: false })
}

const PASTED_IMAGE_NAME = 'Pasted image.png'

export const pasteImage: AttachmentPicker = async (_, onPicked) => {
  const id = randomUuid()
  // The system may need a moment to provide the image. A message that the user sends now has to wait for it.
  onPicked([
    { id, name: PASTED_IMAGE_NAME, mimeType: 'image/png', size: 0, uri: '', data: '', pending: true },
  ])
  const picture = await clipboard.readPicture()
  if (!picture) throw new AttachRefused(t("There's no image on the clipboard to paste."))
  const outboxFile = `pasted-${randomUuid()}.png`
  await attachmentStorage.save(outboxFile, picture.dataUrl)
  const uri = (await attachmentStorage.uriOf(outboxFile)) ?? picture.dataUrl
  const photo = {
    uri,
    width: picture.width,
    height: picture.height,
    mimeType: 'image/png',
    fileName: PASTED_IMAGE_NAME,
    fileSize: (await attachmentStorage.sizeOf(uri)) ?? undefined,
  }
  try {
    const attachment = await fromPhoto(photo, { id, keepOriginal: false })
    if (attachment.uri === uri) return [{ ...attachment, outboxFile }]
    await attachmentStorage.remove(outboxFile)
    return [attachment]
  } catch (failure) {
    await attachmentStorage.remove(outboxFile)
    throw failure
  }
}

/** Asks for permission to use the camera, if necessary. Resolves to true if the app may use it. */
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

interface InterruptedPickResult {
  attachments: Attachment[]
  /** The user was picking something, but the result couldn't be recovered. */
  lost: boolean
}

let hasRecovered = false

/**
 * Returns the files that the user was picking when the system closed the app. Only the first call after startup can
 * find any.
 */
export async function recoverPick(maxAttachments: number): Promise<InterruptedPickResult> {
  const kind = readInterruptedPick(OPEN_PICKER_KEY)
  hasRecovered = true
  if (!kind) return { attachments: [], lost: false }
  storeOpenPicker(null)
  const photos = kind === 'files' ? null : await photoPicker.recoverPending().catch(() => null)
  if (!photos) return { attachments: [], lost: true }
  const pickedPhotos = photos
    .slice(0, maxAttachments)
    .map(photo => ({ name: photo.fileName, read: () => fromPhoto(photo) }))
  return { attachments: await prepareAttachments(pickedPhotos), lost: false }
}

/** The draft for which the user was picking when the system closed the app. Null if it is unknown. */
export const interruptedPickDraftKey = (): string | null => readInterruptedPick(OPEN_PICKER_DRAFT_KEY)

function readInterruptedPick(key: string): string | null {
  if (hasRecovered) return null
  try {
    // A picker of another window may still be open.
    const windowId = appKeyValueStore.get(OPEN_PICKER_WINDOW_KEY) ?? ''
    return windowId === currentBrowserWindow.currentWindowId() ? appKeyValueStore.get(key) : null
  } catch {
    return null
  }
}

/** Prepares the chosen files one by one. A dialog names the files that can't be read; the others are still attached. */
async function prepareAttachments(
  chosen: readonly { name?: string | null; read: () => Promise<Attachment> }[],
): Promise<Attachment[]> {
  const failures: string[] = []
  const results = await mapSequentially(chosen, ({ name, read }) =>
    read().catch((failure: unknown) => {
      failures.push(failure instanceof AttachRefused ? failure.message : unreadableMessage(name))
      return null
    }),
  )
  if (failures.length > 0) tell(t('Could not attach'), failures.join('\n'))
  return results.filter(each => each !== null)
}

function unreadableMessage(name?: string | null): string {
  if (!name) return t(ATTACHMENT_LOST_TEXT)
  return isHeic(mimeFor(name)) && !canReadHeic
    ? t('{name} could not be read by this browser. Save the photo as a JPEG and choose that.', { name })
    : t('{name} could not be read. Choose it again.', { name })
}

async function mapSequentially<From, To>(
  list: readonly From[],
  transform: (each: From) => Promise<To>,
): Promise<To[]> {
  const results: To[] = []
  for (const each of list) results.push(await transform(each))
  return results
}
