// One of the things that the user has pinned.
import { memo } from 'react'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { resolveProjectColor } from '@/ui/projects/projectAppearance'
import { AppText } from '@/ui/text/AppText'
import { sizes, useColors, useScheme } from '@/ui/theme/theme'
import type { DrawerPinnedItem } from './drawerData'
import { StatusMark, useRowStyles } from './rowParts'

interface PinnedRowProps {
  item: DrawerPinnedItem
  /** It stands for the conversation on screen. */
  active: boolean
  onPress: (item: DrawerPinnedItem) => void
  onLongPress: (item: DrawerPinnedItem) => void
}

export const PinnedRow = memo(function PinnedRow({ item, active, onPress, onLongPress }: PinnedRowProps) {
  const styles = useRowStyles()
  const { inkSecondary } = useColors()
  const scheme = useScheme()
  const { key, title, icon, status, accentColor } = item
  return (
    <RowButton
      testID={`drawer-pinned-row-${key}`}
      accessibilityRole="button"
      accessibilityLabel={title}
      accessibilityState={{ selected: active }}
      light={active ? 'fillActive' : 'fillHover'}
      onPress={() => onPress(item)}
      {...holdForMenu(() => onLongPress(item))}
      style={[styles.row, active && styles.active]}
    >
      <Icon
        name={icon}
        size={sizes.iconSm}
        color={resolveProjectColor(accentColor, scheme, accentColor || inkSecondary)}
      />
      <AppText tone="ink" numberOfLines={1} style={styles.name}>
        {title}
      </AppText>
      <StatusMark status={status} id={key} />
    </RowButton>
  )
})
