// Browsers store this permission for each site.
import type { CameraPermission } from './cameraPermission'

const STATES = { granted: 'granted', denied: 'denied', prompt: 'undetermined' } as const

export async function readCameraPermission(): Promise<CameraPermission> {
  const { state } = await navigator.permissions.query({ name: 'camera' })
  return STATES[state]
}
