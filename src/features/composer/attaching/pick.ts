// What the user picks with the system's own screens becomes attachments. They show at once and are prepared one
// after the other: eight large photos at a time are more than a phone can hold.

import { t } from '@/i18n'
import { clipboard } from '@/platform/clipboard'
import { chooseFiles, type PickedFile } from '@/platform/documentPicker'
import { files } from '@/platform/files'
import type { GivenFile } from '@/platform/givenFiles'
import { links } from '@/platform/links'
import { type PickedPhoto, photoPicker } from '@/platform/photoPicker'
import { randomUuid } from '@/platform/random'
import { store } from '@/platform/store'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { LOST_FILE } from '@/tarn/outgoing/keptFiles'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { permissionStep } from '../../sessions/choice/accessModes'
import { AttachRefused, fitting, isHeic, mimeFor, withinLimits } from './limits'
import { fromPhoto, photoName } from './pictures'

/** Resolves to nothing when the user chose nothing. `onPicked` hears what was chosen before it is prepared. */
export type Picker = (
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
) => Promise<Attachment[]>

type PickKind = 'photos' | 'camera' | 'files'

/** There while a system picker is open: found at start, the app was ended meanwhile. */
const PICK_OPEN = 'tarn.mobile.pickOpen'

async function picking<Result>(kind: PickKind, open: () => Promise<Result>): Promise<Result> {
  mark(kind)
  try {
    return await open()
  } finally {
    mark(null)
  }
}

function mark(kind: PickKind | null): void {
  try {
    if (kind) store.set(PICK_OPEN, kind)
    else store.remove(PICK_OPEN)
  } catch {
    // Then a pick that outlives the app is lost.
  }
}

export const pickPhotos: Picker = async (limit, onPicked) =>
  prepared(await picking('photos', () => photoPicker.choose(limit)), limit, onPicked)

export const takePhoto: Picker = async (limit, onPicked) => {
  if (!(await photoPicker.askForCamera()).granted) {
    throw new AttachRefused(t("Allow camera access in your phone's settings to take a photo."))
  }
  return prepared(await picking('camera', photoPicker.take), limit, onPicked)
}

async function prepared(
  photos: readonly PickedPhoto[],
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
): Promise<Attachment[]> {
  const chosen = fitting(photos, limit).map(photo => ({ photo, id: randomUuid() }))
  if (chosen.length > 0) onPicked(chosen.map(({ photo, id }) => photoPlaceholder(photo, id)))
  return readOf(
    chosen.map(({ photo, id }) => ({ name: photo.fileName, read: () => fromPhoto(photo, { id }) })),
  )
}

function photoPlaceholder({ uri, mimeType, fileName, fileSize = 0 }: PickedPhoto, id: string): Attachment {
  const type = mimeFor(fileName ?? '', mimeType)
  return {
    id,
    name: fileName ?? photoName(type),
    mimeType: shownType(type),
    size: fileSize,
    uri,
    data: '',
    pending: true,
  }
}

const shownType = (mimeType: string) => (isHeic(mimeType) ? 'image/jpeg' : mimeType)

export const pickFiles: Picker = async (limit, onPicked) =>
  taken(await picking('files', chooseFiles), limit, onPicked)

/** What was pasted or dropped. */
export const givenFiles =
  (given: readonly GivenFile[]): Picker =>
  async (limit, onPicked) => {
    const picked = given.filter(({ isFolder }) => !isFolder)
    if (picked.length < given.length) tell(t('Could not attach'), t('You can attach files, but not folders.'))
    return taken(
      picked.map(file => ({ ...file, name: file.name || PASTED_PICTURE })),
      limit,
      onPicked,
    )
  }

async function taken(
  picked: readonly PickedFile[],
  limit: number,
  onPicked: (placeholders: readonly Attachment[]) => void,
): Promise<Attachment[]> {
  const measured = await inTurn(fitting(picked, limit), async ({ uri, name, mimeType, size }) => ({
    id: randomUuid(),
    uri,
    name,
    mimeType: mimeFor(name, mimeType),
    // Measured where the source does not tell, or a film would pass as empty.
    size: size ?? (await files.sizeOf(uri)) ?? 0,
    data: '',
  }))
  // A picture of this kind is sent as a smaller copy.
  const sendable = new Set(withinLimits(measured.filter(({ mimeType }) => !isHeic(mimeType))))
  const chosen = measured.filter(file => isHeic(file.mimeType) || sendable.has(file))
  if (chosen.length > 0) {
    onPicked(chosen.map(file => ({ ...file, mimeType: shownType(file.mimeType), pending: true })))
  }
  return readOf(chosen.map(file => ({ name: file.name, read: () => sendableCopy(file) })))
}

async function sendableCopy(file: Attachment): Promise<Attachment> {
  const { id, uri, mimeType, name, size } = file
  if (!isHeic(mimeType)) return file
  const photo = { uri, width: 0, height: 0, mimeType, fileName: name, fileSize: size }
  return fromPhoto(photo, { id, keepOriginal: false })
}

const PASTED_PICTURE = 'Pasted image.png'

export const pasteImage: Picker = async () => {
  const picture = await clipboard.readPicture()
  if (!picture) throw new AttachRefused(t("There's no image on the clipboard to paste."))
  const outboxFile = `pasted-${randomUuid()}.png`
  await files.keep(outboxFile, picture.dataUrl)
  const uri = (await files.uriOf(outboxFile)) ?? picture.dataUrl
  const photo = {
    uri,
    width: picture.width,
    height: picture.height,
    mimeType: 'image/png',
    fileName: PASTED_PICTURE,
    fileSize: (await files.sizeOf(uri)) ?? undefined,
  }
  try {
    const attachment = await fromPhoto(photo, { keepOriginal: false })
    if (attachment.uri === uri) return [{ ...attachment, outboxFile }]
    await files.remove(outboxFile)
    return [attachment]
  } catch (failure) {
    await files.remove(outboxFile)
    throw failure
  }
}

/** Settles with the user whether the camera may be used. */
export async function cameraAllowed(): Promise<boolean> {
  const step = permissionStep(await photoPicker.cameraPermission())
  if (step === 'go') return true
  if (step === 'explain') {
    const agrees = await ask({
      title: t('Use the camera?'),
      message: t('Tarn uses the camera only when you take a photo for a chat.'),
      confirm: t('Continue'),
    })
    if (!agrees) return false
    if ((await photoPicker.askForCamera()).granted) return true
  }
  const opensSettings = await ask({
    title: t('The camera is off for Tarn'),
    message: t("To take photos here, turn on the camera for Tarn in your phone's Settings."),
    confirm: t('Open Settings'),
  })
  if (opensSettings) links.openPhoneSettings().catch(() => {})
  return false
}

interface RecoveredPick {
  attachments: Attachment[]
  /** Something was being picked, and it did not come. */
  lost: boolean
}

let hasLooked = false

/** What a picker delivered after the system had ended the app behind it. Asked once: later picks are of this run. */
export async function recoverPick(limit: number): Promise<RecoveredPick> {
  const kind = hasLooked ? null : openPick()
  hasLooked = true
  if (!kind) return { attachments: [], lost: false }
  mark(null)
  const photos = kind === 'files' ? null : await photoPicker.missed().catch(() => null)
  if (!photos) return { attachments: [], lost: true }
  const found = photos.slice(0, limit).map(photo => ({ name: photo.fileName, read: () => fromPhoto(photo) }))
  return { attachments: await readOf(found), lost: false }
}

function openPick(): string | null {
  try {
    return store.get(PICK_OPEN)
  } catch {
    return null
  }
}

/** What can't be read is told by its name, and costs nothing that was chosen with it. */
async function readOf(
  chosen: readonly { name?: string | null; read: () => Promise<Attachment> }[],
): Promise<Attachment[]> {
  const unread: string[] = []
  const found = await inTurn(chosen, ({ name, read }) =>
    read().catch((failure: unknown) => {
      const lost = name ? t('{name} could not be read. Choose it again.', { name }) : t(LOST_FILE)
      unread.push(failure instanceof AttachRefused ? failure.message : lost)
      return null
    }),
  )
  if (unread.length > 0) tell(t('Could not attach'), unread.join('\n'))
  return found.filter(each => each !== null)
}

async function inTurn<From, To>(list: readonly From[], work: (each: From) => Promise<To>): Promise<To[]> {
  const done: To[] = []
  for (const each of list) done.push(await work(each))
  return done
}
