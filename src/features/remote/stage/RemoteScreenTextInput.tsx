// Text field on top of the remote picture.
import { AppTextInput, type AppTextInputProps } from '@/ui/text/AppTextInput'
import { radii, sizes, space, themedStyles } from '@/ui/theme/theme'

/**
 * The caller's style comes last, so it can override the field's defaults or add to them, such as
 * flex: 1 in a row.
 */
export function RemoteScreenTextInput({ style, ...field }: AppTextInputProps) {
  const styles = useStyles()
  return <AppTextInput {...field} style={[styles.field, style]} />
}

const useStyles = themedStyles(colors => ({
  field: {
    minWidth: 0,
    minHeight: sizes.touch,
    paddingHorizontal: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
