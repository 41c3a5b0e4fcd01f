// The name under which the computer lists this phone.
import * as Device from 'expo-device'

export function deviceName(): string | null {
  return Device.deviceName ?? Device.modelName
}
