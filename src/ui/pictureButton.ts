// The role of a picture that can be pressed. Browsers know none of its own for it.
import { Platform } from 'react-native'

export const PICTURE_BUTTON =
  Platform.OS === 'web' ? { role: 'button' as const } : { accessibilityRole: 'imagebutton' as const }
