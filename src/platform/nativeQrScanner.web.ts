// Browsers scan with the camera view inside the app.
import type { ScannerLabels, ScannerResult } from './nativeQrScanner'

export type { ScannerLabels, ScannerResult }

export const isNativeAndroidQrScannerAvailable = (): boolean => false

export async function launchNativeQrScanner(_labels: ScannerLabels): Promise<ScannerResult> {
  throw new Error('Native QR scanner is not available.')
}

export const scanQrFromImageUri = async (_uri: string): Promise<string | null> => null
