// Text styles for links, code, emphasis and file names.
import { Platform } from 'react-native'
import { MONO_FONT } from '@/ui/text/fonts'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { radii, themedStyles, typography, weights, withAlpha } from '@/ui/theme/theme'

/** Many browser fonts have no medium weight, and browsers would show normal text instead. */
export const EMPHASIS_FONT_WEIGHT = Platform.OS === 'web' ? weights.title : weights.medium

const code = { fontFamily: MONO_FONT, fontSize: typography.code.fontSize }
const file = { fontWeight: weights.medium, borderRadius: radii.inline }

export const useMarkdownTextStyles = themedStyles(colors => ({
  link: { color: readableTextColor(colors, 'accent') },
  preview: {
    color: readableTextColor(colors, 'accent'),
    fontWeight: weights.medium,
    backgroundColor: withAlpha(colors.accent, 0.1),
    borderRadius: radii.inline,
  },
  code,
  tintedCode: { ...code, backgroundColor: colors.bubbleUser, borderRadius: radii.inline },
  file: { ...file, color: colors.ink, backgroundColor: colors.fillSecondary },
  /** A file name that opens the file when it is pressed. */
  openFile: { ...file, color: readableTextColor(colors, 'fileRef'), backgroundColor: colors.fillSecondary },
  strong: { fontWeight: EMPHASIS_FONT_WEIGHT },
  em: { fontStyle: 'italic' },
  strike: { textDecorationLine: 'line-through', color: colors.inkSecondary },
}))
