// Replaces a message that an automation sent. Its text is collapsed, because few users need to read it.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { HighlightedText, useIsCurrentSearchResult } from '@/features/markdown/search/searchHighlight'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

export function AutomationInstructions({ text }: { text: string }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary, inkHint } = useColors()
  // Holds only what the user chose by pressing. A search result opens the text without changing
  // this.
  const [isExpandedByUser, setExpandedByUser] = useState(false)
  // The hook has to stay on the left of `||`. On the right, it would be skipped while the state is
  // true, but React needs the same hooks in every render. A press during a search hit stores
  // false, so the text stays open until the hit moves on, and then collapses.
  const expanded = useIsCurrentSearchResult() || isExpandedByUser
  return (
    <View style={styles.row}>
      <Pressable
        role="button"
        aria-expanded={expanded}
        onPress={() => setExpandedByUser(!expanded)}
        style={({ pressed }) => [styles.line, pressed && styles.pressed]}
      >
        <Icon name="automation" size={sizes.iconSm} color={inkSecondary} />
        <AppText variant="secondary" tone="inkSecondary">
          {t('Automation instructions')}
        </AppText>
        <Icon name={expanded ? 'chevronDown' : 'chevronRight'} size={12} color={inkHint} />
      </Pressable>
      {expanded && (
        <AppText variant="secondary" selectable style={styles.text}>
          <HighlightedText text={text} />
        </AppText>
      )}
    </View>
  )
}

/**
 * `alignSelf` keeps the pressable line as wide as its content, so that a tap on the blank space
 * beside it doesn't toggle the text.
 */
const useStyles = themedStyles(colors => ({
  row: { paddingHorizontal: sizes.screenPadding, gap: space.xs },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: space.md,
    minHeight: sizes.touch,
  },
  pressed: { opacity: 0.72 },
  text: {
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
}))
