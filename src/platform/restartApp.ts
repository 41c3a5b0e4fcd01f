// Restarts the app, as if the user had closed and opened it.
import { reloadAppAsync } from 'expo'

export const restartApp = (): void => void reloadAppAsync()
