// A live camera view that reads QR codes.
import { CameraView, useCameraPermissions } from 'expo-camera'
import { StyleSheet } from 'react-native'

export interface QrCodeCameraProps {
  torch: boolean
  /** From 0 to 1, the camera's maximum. */
  zoom: number
  /** Called repeatedly while a code is visible. */
  onCode: (code: { data?: string; raw?: string }) => void
  onFailure: () => void
}

export function QrCodeCamera({ torch, zoom, onCode, onFailure }: QrCodeCameraProps) {
  return (
    <CameraView
      style={StyleSheet.absoluteFill}
      facing="back"
      enableTorch={torch}
      zoom={zoom}
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data, raw }) => onCode({ data, raw })}
      onMountError={onFailure}
    />
  )
}

/** Returns a function that resolves to true if the app may use the camera. It asks the user if necessary. */
export function useRequestCameraAccess(): () => Promise<boolean> {
  const [permission, requestPermission] = useCameraPermissions()
  return async () => permission?.granted === true || (await requestPermission()).granted
}
