// Creates smaller copies of pictures, in formats that every device can show.
import { File, FileMode } from 'expo-file-system'
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator'

export interface ResizedPictureCopy {
  uri: string
  mimeType: 'image/jpeg' | 'image/png'
}

/** Whether HEIC photos can always be read. This is the format of iPhone photos. */
export const canReadHeic: boolean = true

/**
 * Creates a JPEG copy with the given width or height. Pictures that may be transparent become PNGs, because a JPEG
 * would show the transparent parts in black.
 */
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
/** PNG color types with transparency: palettes (3), and grayscale (4) or RGB (6) with an alpha channel. */
const TRANSPARENT_COLOR_TYPES = new Set([3, 4, 6])

function mayBeTransparent(uri: string): boolean {
  try {
    // Apps can't write to the originals in the photo library, and by default, files are opened for writing, too.
    const file = new File(uri).open(FileMode.ReadOnly)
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
