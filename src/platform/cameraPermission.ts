// Reads the camera permission without asking the user for it.
import { getCameraPermissionsAsync } from 'expo-image-picker'

export type CameraPermission = 'granted' | 'denied' | 'undetermined'

export async function readCameraPermission(): Promise<CameraPermission> {
  const { granted, status } = await getCameraPermissionsAsync()
  if (granted) return 'granted'
  return status === 'denied' ? 'denied' : 'undetermined'
}
