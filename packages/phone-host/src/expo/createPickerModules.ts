// The system's pickers for photos and files, and the module that resizes the picked images.
import { copyFileSync, mkdtempSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import type { SimulatedPhoneFile } from '../simulatedPhone.ts'

/**
 * Both pickers draw on `device.filesToPick` without showing anything: the test data decides what
 * the user "picked". Every picked file is first written to the cache, and its result describes
 * that copy. The image module starts from such a URI, carries it through its `Context` and `Image`
 * objects, and touches the disk only in `saveAsync`.
 */
export function createPickerModules(
  { device }: SimulatedAppHost,
  getModule: (name: string) => JsEngineValue,
): Record<string, JsEngineValue> {
  /** Pickers return copies of the files, each in its own folder. */
  const newCachePath = (name: string) =>
    path.join(mkdtempSync(path.join(device.folder, 'cache', 'picked-')), name)
  // `mkdtempSync` adds a random suffix to `picked-`, so picking the same file twice gives two
  // separate paths. It requires an existing `cache` folder.
  const copyToCache = ({ name, mimeType, bytes }: SimulatedPhoneFile) => {
    const filePath = newCachePath(name)
    writeFileSync(filePath, bytes)
    return { uri: String(pathToFileURL(filePath)), mimeType, size: bytes.length }
  }
  // An empty `filesToPick` is how a canceled picker is simulated: `canceled` is true and `assets`
  // is null.
  const pickerResult = (assets: object[]) => ({
    canceled: assets.length === 0,
    assets: assets.length ? assets : null,
  })
  const pickPhotos = async () =>
    pickerResult(
      device.filesToPick.map(photo => {
        // Renames `size` to `fileSize` for photos, while documents keep `size`.
        const { size: fileSize, ...copy } = copyToCache(photo)
        // Photos without known dimensions report 0 by 0.
        const { width = 0, height = 0, name: fileName } = photo
        return { ...copy, type: 'image', assetId: null, fileName, fileSize, width, height }
      }),
    )
  // Looks the class up at call time and calls it with `new`, which leads to `storeUri` through the
  // `construct` entry.
  const createImageObject = (name: string, uri: string) => new (getModule('ExpoImageManipulator')[name])(uri)
  const storeUri = (self: JsEngineValue, uri: string) => {
    self.uri = uri
  }
  return {
    ExponentImagePicker: {
      launchImageLibraryAsync: pickPhotos,
      launchCameraAsync: pickPhotos,
      getPendingResultAsync: async () => null,
    },
    ExpoDocumentPicker: {
      getDocumentAsync: async () =>
        pickerResult(
          device.filesToPick.map(file => ({ ...copyToCache(file), name: file.name, lastModified: 0 })),
        ),
    },
    // Images aren't really resized here: the result is a copy of the original file.
    ExpoImageManipulator: {
      manipulate: (uri: string) => createImageObject('Context', uri),
      Context: {
        construct: storeUri,
        // Returns the same context so that calls can be chained; the requested size is not used.
        resize(this: JsEngineValue) {
          return this
        },
        async renderAsync(this: { uri: string }) {
          return createImageObject('Image', this.uri)
        },
      },
      Image: {
        construct: storeUri,
        async saveAsync(this: { uri: string }, options?: { format?: string }) {
          // Only 'png' gives a .png name; a missing or different format gives .jpg. The content
          // isn't converted.
          const filePath = newCachePath(`copy.${options?.format === 'png' ? 'png' : 'jpg'}`)
          copyFileSync(fileURLToPath(this.uri), filePath)
          return { uri: String(pathToFileURL(filePath)), width: 0, height: 0 }
        },
      },
    },
  }
}
