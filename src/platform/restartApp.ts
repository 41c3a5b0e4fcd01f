// Begins the app anew, as if it had been closed and opened.
import { reloadAppAsync } from 'expo'

export const restartApp = (): void => void reloadAppAsync()
