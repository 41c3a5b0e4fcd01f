// The phone's own bars and the window behind the app.
import * as SystemUI from 'expo-system-ui'

export { StatusBar } from 'expo-status-bar'

export async function setWindowBackground(color: string): Promise<void> {
  await SystemUI.setBackgroundColorAsync(color)
}
