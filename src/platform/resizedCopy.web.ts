import type { ResizedPictureCopy } from './resizedCopy'

export type { ResizedPictureCopy }

/** Only Safari can read them. */
export const canReadHeic: boolean = false

export async function createResizedCopy(
  uri: string,
  { width, height, quality }: { width?: number; height?: number; quality: number },
): Promise<ResizedPictureCopy> {
  const picture = await createImageBitmap(await (await fetch(uri)).blob())
  const scale = width ? width / picture.width : height ? height / picture.height : 1
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser can’t process pictures')
  // JPEGs have no transparency. Without a white background, the transparent parts would be black, and dark text on them
  // unreadable.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const copy = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', quality))
  if (!copy) throw new Error('This picture is too large to copy')
  return { uri: URL.createObjectURL(copy), mimeType: 'image/jpeg' }
}
