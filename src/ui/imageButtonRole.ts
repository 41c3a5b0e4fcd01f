// The role of an image that can be pressed. Browsers have no specific role for it.
import { Platform } from 'react-native'

export const IMAGE_BUTTON_ROLE =
  Platform.OS === 'web' ? { role: 'button' as const } : { accessibilityRole: 'imagebutton' as const }
