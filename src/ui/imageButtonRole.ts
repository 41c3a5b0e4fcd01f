// The role of a picture that can be pressed. Browsers know none of its own for it.
import { Platform } from 'react-native'

export const IMAGE_BUTTON_ROLE =
  Platform.OS === 'web' ? { role: 'button' as const } : { accessibilityRole: 'imagebutton' as const }
