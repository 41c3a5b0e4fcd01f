import { Platform } from 'react-native'

/** Also true on iPads. */
export const isIPhone = (): boolean => Platform.OS === 'ios'
