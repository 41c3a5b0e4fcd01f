// The message that the user replies to or quotes, on one line above the text.
import { Pressable, View } from 'react-native'
import { plainText } from '@/features/markdown/text/plainText'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * `text` is Markdown source. It goes through `plainText` so that the single line shows words
 * instead of formatting marks, and anything longer is cut off. `label` names the close button for
 * screen readers, since its icon has no text. The bar holds no state: it stays until the caller
 * reacts to `onClose` and stops rendering it.
 */
export function ReplyBar({ text, label, onClose }: { text: string; label: string; onClose: () => void }) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.bar}>
      <AppText variant="secondary" tone="muted" numberOfLines={1} style={{ flex: 1 }}>
        {plainText(text)}
      </AppText>
      <Pressable role="button" aria-label={label} hitSlop={12} onPress={onClose}>
        <Icon name="close" size={sizes.iconSm} color={inkSecondary} />
      </Pressable>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  bar: {
    height: 36,
    marginHorizontal: space.lg,
    marginBottom: space.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.lg,
    borderRadius: radii.control,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.fillSecondary,
  },
}))
