// One of the things that the user has pinned.
import { memo } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { tarnbotStanding } from '@/tarn/adapter/standing'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { holdForMenu } from '@/ui/menus/holdForMenu'
import { resolveProjectColor } from '@/ui/projects/projectAppearance'
import { useSpokenValue } from '@/ui/spokenValue'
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
  const t = useT()
  const styles = useRowStyles()
  const { inkSecondary } = useColors()
  const scheme = useScheme()
  const { key, title, icon, status, accentColor } = item
  // The dot of a Tarnbot can also mean a new reply.
  const standing = item.kind === 'pinned-bot' ? tarnbotStanding(item.tarnbot) : status
  const state = standing === 'waiting' ? t('Needs you') : standing === 'working' ? t('Working…') : undefined
  const spoken = useSpokenValue(state)
  return (
    <RowButton
      testID={`drawer-pinned-row-${key}`}
      accessibilityRole="button"
      accessibilityLabel={title}
      {...spoken.row}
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
      {status !== 'idle' && (
        <View {...spoken.value} aria-label={state}>
          <StatusMark status={status} id={key} />
        </View>
      )}
    </RowButton>
  )
})
