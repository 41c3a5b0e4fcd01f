// Edits the attached picture as the message asks. If a mask is attached as well, only the areas where the mask is
// transparent may change.
import { changeAspectRatio, editPictureRegion, removeBackground } from '../../pictures/editPicture.ts'
import { decodePng, encodePng } from '../../pictures/png.ts'
import type { AgentTurn } from '../agentTurn.ts'

/** Returns null if the message doesn't ask to edit an attached picture. */
export function editAttachedPicture({
  prompt: { text, attachments },
  dependencies,
}: AgentTurn): Buffer | null {
  const [first, second] = attachments.filter(({ mimeType }) => mimeType === 'image/png')
  if (!first || !/^(edit|resize|remove) |^请(修改|把|去除|结合)/i.test(text)) return null
  const picture = decodePng(dependencies.readAttachment(first.id))
  const mask = second && /mask|蒙版/.test(text) ? decodePng(dependencies.readAttachment(second.id)) : null
  const [, width, height] = /(\d+):(\d+)/.exec(text) ?? []
  if (/^remove |^请去除/i.test(text)) return encodePng(removeBackground(picture))
  if (!mask && width && height) return encodePng(changeAspectRatio(picture, Number(width) / Number(height)))
  const hasMaskSameSize = mask?.width === picture.width && mask.height === picture.height
  const mayChange = (pixel: number) => !mask || (hasMaskSameSize && (mask.pixels[pixel * 4 + 3] ?? 255) < 128)
  const instruction = text.slice(text.search(/[:：]/) + 1)
  return encodePng(editPictureRegion(picture, mayChange, instruction))
}
