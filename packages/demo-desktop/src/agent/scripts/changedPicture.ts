// An agent's way with a picture that it is sent to be changed: what the message asks for happens to it, and only where
// the mask that came along allows it.
import { repainted, reshaped, withoutBackground } from '../../pictures/change.ts'
import { readPng, writePng } from '../../pictures/png.ts'
import type { Turn } from '../turn.ts'

/** Null for a message that wants something new. */
export function changedPicture({ prompt: { text, attachments }, place }: Turn): Buffer | null {
  const [first, second] = attachments.filter(({ mimeType }) => mimeType === 'image/png')
  if (!first || !/^(edit|resize|remove) |^请(修改|把|去除|结合)/i.test(text)) return null
  const picture = readPng(place.attached(first.id))
  const mask = second && /mask|蒙版/.test(text) ? readPng(place.attached(second.id)) : null
  const [, width, height] = /(\d+):(\d+)/.exec(text) ?? []
  if (/^remove |^请去除/i.test(text)) return writePng(withoutBackground(picture))
  if (!mask && width && height) return writePng(reshaped(picture, Number(width) / Number(height)))
  const fits = mask?.width === picture.width && mask.height === picture.height
  const mayChange = (pixel: number) => !mask || (fits && (mask.pixels[pixel * 4 + 3] ?? 255) < 128)
  const wish = text.slice(text.search(/[:：]/) + 1)
  return writePng(repainted(picture, mayChange, wish))
}
