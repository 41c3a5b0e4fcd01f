// Row of a pinned item in the drawer.
import { memo } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { tarnbotActivityStatus } from '@/tarn/adapter/activityStatus'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { resolveProjectColor } from '@/ui/projects/projectAppearance'
import { AppText } from '@/ui/text/AppText'
import { sizes, useColors, useScheme } from '@/ui/theme/theme'
import type { DrawerPinnedItem } from './drawerItems'
import { ChatStatusIndicator, useDrawerRowStyles } from './drawerRowParts'

interface PinnedRowProps {
  item: DrawerPinnedItem
  /** True if the item's conversation is open. */
  active: boolean
  onPress: (item: DrawerPinnedItem) => void
  onLongPress: (item: DrawerPinnedItem) => void
}

/**
 * Both handlers get the item back as an argument, so a parent can hand the same two functions to
 * each row. `memo` compares props by identity, and a closure created per row would make it render
 * again every time.
 */
export const PinnedRow = memo(function PinnedRow({ item, active, onPress, onLongPress }: PinnedRowProps) {
  const t = useT()
  const styles = useDrawerRowStyles()
  const { inkSecondary } = useColors()
  const scheme = useScheme()
  // `status` decides whether the indicator is shown and how it looks, while the spoken text comes
  // from `activityStatus`. An empty `accentColor` falls back to `inkSecondary`, both as the color
  // and as the fallback passed along with it.
  const { key, title, icon, status, accentColor } = item
  // Don't use `status` for a Tarnbot. It is also "waiting" for an unread reply, and screen readers would announce
  // "Needs you".
  const activityStatus = item.kind === 'pinned-bot' ? tarnbotActivityStatus(item.tarnbot) : status
  // Stays undefined for an idle activity, so nothing is announced then, even if the indicator is
  // visible because `status` isn't idle.
  const statusText =
    activityStatus === 'waiting' ? t('Needs you') : activityStatus === 'working' ? t('Working…') : undefined
  // Splits the text into props for the row and props for the indicator, so both must come from
  // this one call to stay in step.
  const accessibility = useAccessibilityValue(statusText)
  return (
    <RowButton
      testID={`drawer-pinned-row-${key}`}
      accessibilityRole="button"
      accessibilityLabel={title}
      {...accessibility.rowProps}
      accessibilityState={{ selected: active }}
      highlight={active ? 'fillActive' : 'fillHover'}
      onPress={() => onPress(item)}
      {...longPressProps(() => onLongPress(item))}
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
      {status !== 'idle' && (
        <View {...accessibility.valueProps} aria-label={statusText}>
          <ChatStatusIndicator status={status} id={key} />
        </View>
      )}
    </RowButton>
  )
})
