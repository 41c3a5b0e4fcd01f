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
  const imageModels = models.filter(({ kind }) => kind === 'image')
  const availableModels = imageModels.filter(({ available }) => available === true)
  const candidates = availableModels.length > 0 ? availableModels : imageModels
  const preferredId = preferred && preferred !== 'auto' ? preferred : ''
  if (preferredId && candidates.length === 0) return preferredId
  const capableModels = candidates.filter(SUPPORTS_MODE[mode])
  const model =
    capableModels.find(({ id }) => id === preferredId) ??
    capableModels[0] ??
    candidates.find(({ id }) => id === DEFAULT_EDIT_MODEL_ID) ??
    candidates[0]
  return model?.id ?? DEFAULT_EDIT_MODEL_ID
}
