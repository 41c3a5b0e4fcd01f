// An agent's way with a picture that it is sent to be changed: what the message asks for happens to it, and only where
// the mask that came along allows it.
import { changeAspectRatio, editPictureRegion, removeBackground } from '../../pictures/editPicture.ts'
import { decodePng, encodePng } from '../../pictures/png.ts'
import type { AgentTurn } from '../agentTurn.ts'

/** Null for a message that wants something new. */
export function editAttachedPicture({ prompt: { text, attachments }, context }: AgentTurn): Buffer | null {
  const [first, second] = attachments.filter(({ mimeType }) => mimeType === 'image/png')
  if (!first || !/^(edit|resize|remove) |^请(修改|把|去除|结合)/i.test(text)) return null
  const picture = decodePng(context.readAttachment(first.id))
  const mask = second && /mask|蒙版/.test(text) ? decodePng(context.readAttachment(second.id)) : null
  const [, width, height] = /(\d+):(\d+)/.exec(text) ?? []
  if (/^remove |^请去除/i.test(text)) return encodePng(removeBackground(picture))
  if (!mask && width && height) return encodePng(changeAspectRatio(picture, Number(width) / Number(height)))
  const fits = mask?.width === picture.width && mask.height === picture.height
  const mayChange = (pixel: number) => !mask || (fits && (mask.pixels[pixel * 4 + 3] ?? 255) < 128)
  const instruction = text.slice(text.search(/[:：]/) + 1)
  return encodePng(editPictureRegion(picture, mayChange, instruction))
}
