// Requests access to the camera and opens a scanner: the phone's own if it has one, otherwise the app's.
import { useEffect, useState } from 'react'
import { t } from '@/i18n'
import { onAppStateChange } from '@/platform/appState'
import { readCameraPermission } from '@/platform/cameraPermission'
import { isNativeAndroidQrScannerAvailable, launchNativeQrScanner } from '@/platform/nativeQrScanner'
import { useRequestCameraAccess } from '@/platform/qrCodeCamera'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'

interface QrScannerCallbacks {
  /** Resolves to whether the phone was paired. */
  onScanned?: (text: string) => Promise<boolean>
  onPaste?: () => void
}

export function useQrScanner({ onScanned, onPaste }: QrScannerCallbacks) {
  const [scanning, setScanning] = useState(false)
  const [denied, setDenied] = useState(false)
  const requestCamera = useRequestCameraAccess()
  useEffect(() => {
    if (!denied) return
    // Check the permission again when the app returns to the foreground. The user may have allowed the camera in the
    // phone's settings.
    return onAppStateChange(async state => {
      if (state === 'active') setDenied((await readCameraPermission().catch(() => 'denied')) === 'denied')
    })
  }, [denied])
  // The phone's scanner may respond after this component has rendered again, so always call the latest callbacks.
  const onCode = useStableCallback(async (text: string) => onScanned?.(text))
  const onPasteChosen = useStableCallback(() => onPaste?.())

  const { run } = useOneAtATime()

  const openScanner = async () => {
    const granted = await requestCamera()
    setDenied(!granted)
    if (!granted) return
    if (isNativeAndroidQrScannerAvailable()) {
      try {
        const result = await launchNativeQrScanner(scannerLabels())
        if (result.action === 'scanned') await onCode(result.data)
        if (result.action === 'paste') onPasteChosen()
        return
      } catch (failure) {
        // biome-ignore lint/suspicious/noConsole: nothing else shows that the phone's scanner couldn't be opened
        console.warn('[mobile] native QR scanner unavailable, falling back', failure)
      }
    }
    setScanning(true)
  }
  // Two quick presses would open the phone's scanner twice.
  const open = () => run(t('Scan the code'), openScanner)
  return { scanning, denied, open, close: () => setScanning(false) }
}

const scannerLabels = () => ({
  hint: t('Point the camera at the code on your computer'),
  galleryLabel: t('Scan from photo'),
  pasteLabel: t('Paste link'),
  cancelLabel: t('Cancel'),
  torchOnLabel: t('Flashlight on'),
  torchOffLabel: t('Flashlight'),
  cameraErrorLabel: t("Couldn't open the camera. Paste a link or pick a photo instead."),
  noQrInImageLabel: t('No QR code found in this photo.'),
  scanningImageLabel: t('Reading photo…'),
})
