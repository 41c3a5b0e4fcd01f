// The system's share sheet.
import { Share } from 'react-native'

export const canShareText = true

/** Resolves to false if the user has closed the sheet without sharing. */
export async function shareText(text: string): Promise<boolean> {
  const result = await Share.share({ message: text })
  return result.action !== Share.dismissedAction
}
