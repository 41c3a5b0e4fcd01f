// Our own native QR scanner for Android. Builds without it use the camera view in the app.
import { requireOptionalNativeModule } from 'expo'

export interface QrScannerLabels {
  hint: string
  galleryLabel: string
  pasteLabel: string
  cancelLabel: string
  torchOnLabel: string
  torchOffLabel: string
  cameraErrorLabel: string
  noQrInImageLabel: string
  scanningImageLabel: string
}

/**
 * The fields of the answers are `unknown` because they come from native code, so the functions
 * below check each type at run time.
 */
interface TarnQrScanner {
  launchScanner(labels: QrScannerLabels): Promise<{ action?: unknown; data?: unknown } | null>
  scanImageUri?(uri: string): Promise<{ found?: unknown; data?: unknown } | null>
}

export type QrScanResult = { action: 'scanned'; data: string } | { action: 'paste' } | { action: 'cancelled' }

function nativeModule(): TarnQrScanner | null {
  try {
    const scanner = requireOptionalNativeModule<TarnQrScanner>('TarnQrScanner')
    // `launchScanner` alone decides whether the scanner counts as available. `scanImageUri` is
    // optional and is checked when it is called.
    return typeof scanner?.launchScanner === 'function' ? scanner : null
  } catch {
    return null
  }
}

export function isNativeAndroidQrScannerAvailable(): boolean {
  return nativeModule() !== null
}

export async function launchNativeQrScanner(labels: QrScannerLabels): Promise<QrScanResult> {
  const scanner = nativeModule()
  if (!scanner) throw new Error('Native QR scanner is not available.')
  const result = await scanner.launchScanner(labels)
  // Trimming comes before the check for empty text, so a scanned code of "  " ends as `cancelled`,
  // not as a result without data.
  const data = typeof result?.data === 'string' ? result.data.trim() : ''
  if (result?.action === 'scanned' && data) return { action: 'scanned', data }
  return { action: result?.action === 'paste' ? 'paste' : 'cancelled' }
}

/** The text of the code in a picture, or null. */
export async function scanQrFromImageUri(uri: string): Promise<string | null> {
  // If the module or its `scanImageUri` is missing, `result` is undefined and the answer is null,
  // the same as for a picture without a code. A failure of the native call itself is passed on to
  // the caller.
  const result = await nativeModule()?.scanImageUri?.(uri)
  const text = result?.found === true && typeof result.data === 'string' ? result.data.trim() : ''
  return text || null
}
