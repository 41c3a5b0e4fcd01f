// Browsers use the camera view in the app.
import type { QrScannerLabels, QrScanResult } from './nativeQrScanner'

export type { QrScannerLabels, QrScanResult }

export const isNativeAndroidQrScannerAvailable = (): boolean => false

/**
 * Rejects with the same message as the native variant without its module, instead of reporting
 * `cancelled`.
 */
export async function launchNativeQrScanner(_labels: QrScannerLabels): Promise<QrScanResult> {
  throw new Error('Native QR scanner is not available.')
}

/**
 * Null also stands for "no code found".
 */
export const scanQrFromImageUri = async (_uri: string): Promise<string | null> => null
