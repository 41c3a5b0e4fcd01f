// Makes smaller copies of pictures, in a format that everybody can show.
import { File } from 'expo-file-system'
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator'

export interface ResizedPictureCopy {
  uri: string
  mimeType: 'image/jpeg' | 'image/png'
}

/** A JPEG at this width or height, if one is given. What has holes stays a PNG: a JPEG would fill them with black. */
export async function createResizedCopy(
  uri: string,
  { width, height, quality }: { width?: number; height?: number; quality: number },
): Promise<ResizedPictureCopy> {
  const context = ImageManipulator.manipulate(uri)
  if (width || height) context.resize({ width, height })
  const picture = await context.renderAsync()
  const isPng = mayBeTransparent(uri)
  const format = isPng ? SaveFormat.PNG : SaveFormat.JPEG
  try {
    const saved = await picture.saveAsync({ compress: quality, format })
    return { uri: saved.uri, mimeType: isPng ? 'image/png' : 'image/jpeg' }
  } finally {
    picture.release()
    context.release()
  }
}

const PNG = [0x89, 0x50, 0x4e, 0x47]
const COLOR_TYPE_OFFSET = 25
/** A palette, which may have a hole among its colours, and the two kinds that tell of each point how dense it is. */
const TRANSPARENT_COLOR_TYPES = new Set([3, 4, 6])

function mayBeTransparent(uri: string): boolean {
  try {
    const file = new File(uri).open()
    try {
      const head = file.readBytesSync(COLOR_TYPE_OFFSET + 1)
      return (
        PNG.every((byte, at) => head[at] === byte) &&
        TRANSPARENT_COLOR_TYPES.has(head[COLOR_TYPE_OFFSET] ?? 0)
      )
    } finally {
      file.close()
    }
  } catch {
    return false
  }
}
