// Edits the attached picture as the message asks. If a mask is attached as well, only the areas where the mask is
// transparent may change.
import { changeAspectRatio, editPictureRegion, removeBackground } from '../../pictures/editPicture.ts'
import { decodePng, encodePng } from '../../pictures/png.ts'
import type { AttachmentReference } from '../../workspace/workspaceTypes.ts'
import type { AgentPrompt, AgentTurn } from '../agentTurn.ts'

/**
 * Returns the picture that the message asks to edit, followed by the mask if the message mentions one. Returns an empty
 * list if the message doesn't ask to edit an attached picture.
 */
export function findPicturesForEdit({ text, attachments }: AgentPrompt): AttachmentReference[] {
  if (!/^(edit|resize|remove) |^请(修改|把|去除|结合)/i.test(text)) return []
  const pictures = attachments.filter(({ mimeType }) => mimeType.startsWith('image/'))
  return pictures.slice(0, /mask|蒙版/.test(text) ? 2 : 1)
}

/** Returns null if the message doesn't ask to edit an attached picture. The pictures must be PNGs. */
export function editAttachedPicture({ prompt, dependencies }: AgentTurn): Buffer | null {
  const { text } = prompt
  const [picture, mask] = findPicturesForEdit(prompt).map(({ id }) =>
    decodePng(dependencies.readAttachment(id)),
  )
  if (!picture) return null
  const [, width, height] = /(\d+):(\d+)/.exec(text) ?? []
  if (/^remove |^请去除/i.test(text)) return encodePng(removeBackground(picture))
  if (!mask && width && height) return encodePng(changeAspectRatio(picture, Number(width) / Number(height)))
  const hasMaskSameSize = mask?.width === picture.width && mask.height === picture.height
  const mayChange = (pixel: number) => !mask || (hasMaskSameSize && (mask.pixels[pixel * 4 + 3] ?? 255) < 128)
  const instruction = text.slice(text.search(/[:：]/) + 1)
  return encodePng(editPictureRegion(picture, mayChange, instruction))
}
