// The system's own screens for choosing photos and files, and the smaller copies of pictures that follow.
import { copyFileSync, mkdtempSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { OwnFile } from '../device.ts'
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'

/**
 * Works from the phone's `chosen` list: a picker call writes each chosen file into the cache and
 * answers with file addresses of those copies, so the app never holds the originals. The
 * manipulator then passes one address from `Context` to `Image`, and `saveAsync` makes a further
 * copy.
 */
export function choosing({ device }: Host, moduleOf: (name: string) => Foreign): Record<string, Foreign> {
  /** Pickers hand over copies, each in a folder of its own. */
  const placeFor = (name: string) =>
    path.join(mkdtempSync(path.join(device.folder, 'cache', 'picked-')), name)
  // The fresh folder keeps the file's own name usable: two chosen files both named a.jpg land in
  // different folders and neither overwrites the other. The `cache` folder must already exist,
  // since `mkdtempSync` does not create parents.
  const handOver = ({ name, mimeType, bytes }: OwnFile) => {
    const place = placeFor(name)
    writeFileSync(place, bytes)
    return { uri: String(pathToFileURL(place)), mimeType, size: bytes.length }
  }
  // Choosing nothing counts as canceling, and `assets` is then null, not an empty list.
  const answer = (assets: object[]) => ({
    canceled: assets.length === 0,
    assets: assets.length ? assets : null,
  })
  const photos = async () =>
    answer(
      device.chosen.map(photo => {
        // Takes `size` out so that it is reported as `fileSize`; `uri` and `mimeType` stay in
        // `copy`.
        const { size: fileSize, ...copy } = handOver(photo)
        const { width = 0, height = 0, name: fileName } = photo
        return { ...copy, type: 'image', assetId: null, fileName, fileSize, width, height }
      }),
    )
  // The entries below are plain objects with a `construct` function, so instances must come from
  // the classes that `moduleOf` holds.
  const picture = (name: string, uri: string) => new (moduleOf('ExpoImageManipulator')[name])(uri)
  const keepsUri = (own: Foreign, uri: string) => {
    own.uri = uri
  }
  return {
    ExponentImagePicker: {
      launchImageLibraryAsync: photos,
      launchCameraAsync: photos,
      getPendingResultAsync: async () => null,
    },
    ExpoDocumentPicker: {
      getDocumentAsync: async () =>
        answer(device.chosen.map(file => ({ ...handOver(file), name: file.name, lastModified: 0 }))),
    },
    // Nothing is drawn anew here: a copy is as large as the picture was.
    ExpoImageManipulator: {
      manipulate: (uri: string) => picture('Context', uri),
      Context: {
        construct: keepsUri,
        resize(this: Foreign) {
          return this
        },
        async renderAsync(this: { uri: string }) {
          return picture('Image', this.uri)
        },
      },
      Image: {
        construct: keepsUri,
        async saveAsync(this: { uri: string }, options?: { format?: string }) {
          // The format decides only the extension, jpg for anything but 'png'; the bytes are
          // copied unchanged.
          const place = placeFor(`copy.${options?.format === 'png' ? 'png' : 'jpg'}`)
          copyFileSync(fileURLToPath(this.uri), place)
          return { uri: String(pathToFileURL(place)), width: 0, height: 0 }
        },
      },
    },
  }
}
