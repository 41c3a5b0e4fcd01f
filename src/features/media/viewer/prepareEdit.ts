// Collects everything that an edit needs: the image, a mask of the same size, and a model that supports the edit.
import { t } from '@/i18n'
import { encodeAlphaMaskPng } from '@/tarn/media/edits/alphaMaskDataUrl'
import {
  buildEditPromptPayload,
  type ImageEditAction,
  imageEditModeFor,
} from '@/tarn/media/edits/editPrompts'
import { type ImageSize, parseImageDimensions } from '@/tarn/media/edits/imageDimensions'
import { ImageEditFailedError } from '@/tarn/media/edits/imageEditRunner'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { fetchImageAsDataUrl } from '@/tarn/media/fetchImageAsDataUrl'
import { pickEditModelId } from '@/tarn/media/imageEditModel'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'
import { isMediaJobId, resolveMediaDownloadSource } from '@/tarn/media/jobFiles'
import type { MediaClient } from '@/tarn/media/mediaClient'
import type { MediaModel } from '@/tarn/media/mediaGenerationShapes'
import type { RunCommand } from '@/tarn/methods/command'
import type { PictureInViewer } from './pictureVersions'

export interface RequestedImageEdit {
  picture: PictureInViewer
  /** Size of the image as displayed. In the stored file, width and height may be swapped. */
  size: ImageSize
  action: ImageEditAction
  strokes: readonly MaskStroke[]
}

/**
 * Whether the media service can edit the image: it has made the image, or the image has a web address. All other images
 * are edited by the agent of a chat.
 */
export function canMediaServiceEdit({ file, meta }: PictureInViewer): boolean {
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
  /**
   * Loads the media service's models. Omitted if an agent makes the edit, because agents choose the model themselves.
   */
  loadModels?: () => Promise<readonly MediaModel[]>
}

export async function prepareEdit(
  { picture: { file, meta }, size, action, strokes }: RequestedImageEdit,
  { client, command, loadModels }: PrepareEditOptions,
): Promise<ImageEditRequest> {
  const mode = imageEditModeFor(action, strokes.length > 0)
  const source =
    resolveMediaDownloadSource(file, meta, client) ??
    (await command('media.source', { ref: file.ref }).catch(() => null))
  const imageDataUrl = source && (await fetchImageAsDataUrl(source, client.phone))
  const { jobId, conversationId } = meta
  const parent = isMediaJobId(jobId) && conversationId ? { parentJobId: jobId } : null
  // Without the image or the job that made it, the service would create an unrelated image and charge for it. In
  // browsers, CORS can prevent the app from reading the image.
  const errorText = source ? "Couldn't load this image" : 'Connect to your computer to edit images.'
  if (!imageDataUrl && !parent) throw new ImageEditFailedError(t(errorText))
  return buildEditPromptPayload(action, {
    // If the list of models can't be loaded, use the model that made the image.
    ...(loadModels && { modelId: pickEditModelId(await loadModels().catch(() => []), mode, meta.modelId) }),
    ...(imageDataUrl && { referenceImages: [imageDataUrl] }),
    ...(mode === 'mask' && { maskImage: encodeAlphaMaskPng(strokes, maskSize(imageDataUrl, size)) }),
    ...parent,
    ...(conversationId && { conversationId }),
  })
}

/**
 * Returns the size of the mask: the resolution of the stored image, in the orientation in which the user sees it.
 * Photos are often stored rotated.
 */
function maskSize(imageDataUrl: string | null, displayedSize: ImageSize): ImageSize {
  const storedSize = imageDataUrl && parseImageDimensions(imageDataUrl)
  if (!storedSize) return displayedSize
  const { width, height } = storedSize
  const isRotated = (width - height) * (displayedSize.width - displayedSize.height) < 0
  return isRotated ? { width: height, height: width } : storedSize
}
