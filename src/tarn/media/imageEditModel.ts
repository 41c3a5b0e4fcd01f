// Chooses the media service's model for an image edit.
import type { ImageEditMode } from './imageEditRequest'
import type { MediaModel } from './mediaGenerationShapes'

/** Used if the service offers no suitable model. */
export const DEFAULT_EDIT_MODEL_ID = 'gpt-image-2-official'

const SUPPORTS_MODE: Readonly<Record<ImageEditMode, (model: MediaModel) => boolean>> = {
  mask: ({ supportsMaskEdits }) => supportsMaskEdits === true,
  'remove-bg': ({ supportsTransparentBackground }) => supportsTransparentBackground === true,
  prompt: ({ supportsReferences }) => supportsReferences !== false,
  resize: ({ supportsReferences }) => supportsReferences !== false,
}

/**
 * Returns the id of the model for an edit: the one that made the picture (`preferred`) if it supports the edit,
 * otherwise another one that does.
 */
export function pickEditModelId(
  models: readonly MediaModel[],
  mode: ImageEditMode,
  preferred?: string,
): string {
  const images = models.filter(({ kind }) => kind === 'image')
  const ready = images.filter(({ available }) => available === true)
  const pool = ready.length > 0 ? ready : images
  const named = preferred && preferred !== 'auto' ? preferred : ''
  if (named && pool.length === 0) return named
  const capable = pool.filter(SUPPORTS_MODE[mode])
  const model =
    capable.find(({ id }) => id === named) ??
    capable[0] ??
    pool.find(({ id }) => id === DEFAULT_EDIT_MODEL_ID) ??
    pool[0]
  return model?.id ?? DEFAULT_EDIT_MODEL_ID
}
