// A live camera that reads QR codes.
import { CameraView, useCameraPermissions } from 'expo-camera'
import { StyleSheet } from 'react-native'

export interface QrCodeCameraProps {
  torch: boolean
  /** 0 to 1 of what the camera can. */
  zoom: number
  /** Called again and again while a code is in view. */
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

/** Asks for the camera only when that is not settled yet; true when it may be used. */
export function useRequestCameraAccess(): () => Promise<boolean> {
  const [permission, requestPermission] = useCameraPermissions()
  return async () => permission?.granted === true || (await requestPermission()).granted
}
