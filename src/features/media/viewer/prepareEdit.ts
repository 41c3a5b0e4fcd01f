// Gathers what an edit needs: the picture itself, a mask of its size, and a model that can do it.
import { t } from '@/i18n'
import { pickEditModelId } from '@/tarn/media/editModel'
import { encodeAlphaMaskPng } from '@/tarn/media/edits/alphaMask'
import {
  buildEditPromptPayload,
  type ImageEditAction,
  imageEditModeFor,
} from '@/tarn/media/edits/editPrompts'
import { type ImageSize, parseImageDimensions } from '@/tarn/media/edits/imageDimensions'
import { ImageEditFailedError } from '@/tarn/media/edits/imageEditRunner'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { fetchImageAsDataUrl } from '@/tarn/media/fetchImageAsDataUrl'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'
import { isMediaJobId, resolveMediaDownloadSource } from '@/tarn/media/jobFiles'
import type { MediaModel } from '@/tarn/media/jobs'
import type { MediaClient } from '@/tarn/media/mediaClient'
import type { RunCommand } from '@/tarn/methods/command'
import type { ViewedPicture } from './versions'

export interface RequestedImageEdit {
  picture: ViewedPicture
  /** As it is shown. */
  size: ImageSize
  action: ImageEditAction
  strokes: readonly MaskStroke[]
}

/** What it made, and what lies at an address of its own; other pictures are files that a chat's agent can change. */
export function canMediaServiceEdit({ file, meta }: ViewedPicture): boolean {
  const path = 'path' in file.ref ? file.ref.path : ''
  return (
    isMediaJobId(meta.jobId) ||
    path.startsWith('/api/tarn/media/') ||
    /^https?:\/\//i.test(meta.previewUri ?? '')
  )
}

interface PrepareEditOptions {
  client: MediaClient
  command: RunCommand
  /** Left out where an agent chooses for itself. */
  models?: () => Promise<readonly MediaModel[]>
}

export async function prepareEdit(
  { picture: { file, meta }, size, action, strokes }: RequestedImageEdit,
  { client, command, models }: PrepareEditOptions,
): Promise<ImageEditRequest> {
  const mode = imageEditModeFor(action, strokes.length > 0)
  const source =
    resolveMediaDownloadSource(file, meta, client) ??
    (await command('media.source', { ref: file.ref }).catch(() => null))
  const reference = source && (await fetchImageAsDataUrl(source, client.phone))
  const { jobId, conversationId } = meta
  const parent = isMediaJobId(jobId) && conversationId ? { parentJobId: jobId } : null
  // Without the picture, something else would be made up and paid for.
  // Browsers read no picture of a host that doesn't lend it to others.
  const errorText = source ? "Couldn't load this image" : 'Connect to your computer to edit images.'
  if (!reference && !parent) throw new ImageEditFailedError(t(errorText))
  return buildEditPromptPayload(action, {
    // Without the list, the model that made the picture is asked to change it.
    ...(models && { modelId: pickEditModelId(await models().catch(() => []), mode, meta.modelId) }),
    ...(reference && { referenceImages: [reference] }),
    ...(mode === 'mask' && { maskImage: encodeAlphaMaskPng(strokes, maskSize(reference, size)) }),
    ...parent,
    ...(conversationId && { conversationId }),
  })
}

/** A photo that lies on its side in its file is shown upright, and was painted over as it is shown. */
function maskSize(reference: string | null, displayedSize: ImageSize): ImageSize {
  const storedSize = reference && parseImageDimensions(reference)
  if (!storedSize) return displayedSize
  const { width, height } = storedSize
  const isRotated = (width - height) * (displayedSize.width - displayedSize.height) < 0
  return isRotated ? { width: height, height: width } : storedSize
}
