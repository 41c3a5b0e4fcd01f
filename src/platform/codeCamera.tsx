// A live camera that reads QR codes.
import { CameraView, useCameraPermissions } from 'expo-camera'
import { StyleSheet } from 'react-native'

export interface CodeCameraProps {
  torch: boolean
  /** 0 to 1 of what the camera can. */
  zoom: number
  /** Called again and again while a code is in view. */
  onCode: (code: { data?: string; raw?: string }) => void
  onFailure: () => void
}

export function CodeCamera({ torch, zoom, onCode, onFailure }: CodeCameraProps) {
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
export function useCameraAccess(): () => Promise<boolean> {
  const [known, ask] = useCameraPermissions()
  return async () => known?.granted === true || (await ask()).granted
}
