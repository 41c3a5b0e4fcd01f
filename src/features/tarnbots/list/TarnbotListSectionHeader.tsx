// Heading above a section of conversations. Groups that the user has created can be collapsed and have a menu.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Draws the title of a section as a plain heading or, if a group is passed, as a toggle with a
 * count beside a separate menu button. It keeps no state: the parent passes collapsed in and gets
 * presses back through onToggle and onMenu. Without onToggle the toggle is disabled, but the menu
 * still works.
 */
export interface TarnbotListSectionHeaderProps {
  title: string
  /** Only for groups that the user has created. */
  group?: { count: number; collapsed: boolean; onToggle?: () => void; onMenu: () => void }
}

export function TarnbotListSectionHeader({ title, group }: TarnbotListSectionHeaderProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  // Called before the early return below, because hooks have to run in the same order with and
  // without a group.
  const accessibility = useAccessibilityValue(group && `${group.count}`)
  // Used by both layouts. Only the plain heading gets the header role, since in a group the text
  // is part of a button.
  const name = (
    <AppText
      variant="captionMedium"
      tone="inkSecondary"
      accessibilityRole={group ? undefined : 'header'}
      numberOfLines={1}
      style={{ flexShrink: 1 }}
    >
      {title}
    </AppText>
  )
  if (!group) return <View style={styles.header}>{name}</View>
  const { count, collapsed, onToggle, onMenu } = group
  return (
    <View style={styles.header}>
      <RowButton
        role="button"
        aria-label={title}
        {...accessibility.rowProps}
        aria-expanded={!collapsed}
        disabled={!onToggle}
        onPress={onToggle}
        style={styles.toggle}
      >
        <Icon name={collapsed ? 'chevronRight' : 'chevronDown'} size={16} color={inkHint} />
        {name}
        <AppText {...accessibility.valueProps} variant="caption" tone="inkHint">
          {count}
        </AppText>
      </RowButton>
      <RowButton
        role="button"
        aria-label={`${t('More')} ${title}`}
        hitSlop={8}
        onPress={onMenu}
        style={styles.more}
      >
        <Icon name="more" size={18} color={inkHint} />
      </RowButton>
    </View>
  )
}

/**
 * The toggle takes all the width that the menu button leaves, so a press on the free space beside
 * the title also counts. Both are at least as high as the header's minimum of 36.
 */
const useStyles = themedStyles(() => ({
  header: { flexDirection: 'row', alignItems: 'center', minHeight: 36, marginTop: space.lg },
  toggle: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: 36,
    marginLeft: -space.xs,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  more: {
    width: sizes.iconButtonVisual,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
}))
