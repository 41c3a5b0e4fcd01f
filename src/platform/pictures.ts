// Makes smaller copies of pictures, in a format that everybody can show.
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator'

/** A JPEG copy, at this width or height if one is given. */
export async function jpegCopy(
  uri: string,
  { width, height, quality }: { width?: number; height?: number; quality: number },
): Promise<string> {
  const context = ImageManipulator.manipulate(uri)
  if (width || height) context.resize({ width, height })
  const picture = await context.renderAsync()
  try {
    return (await picture.saveAsync({ compress: quality, format: SaveFormat.JPEG })).uri
  } finally {
    picture.release()
    context.release()
  }
}
