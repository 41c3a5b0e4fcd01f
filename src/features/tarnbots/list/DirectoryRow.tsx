// One conversation in the list of Tarnbots and group chats.
import type { ReactElement } from 'react'
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles, typography, useColors } from '@/ui/theme/theme'

/**
 * Lays out one row: the figure, then a line with name, pin and time above a line with the detail.
 * The row keeps no state, so its look follows from the props alone and presses go straight to the
 * parent. This size is shared with the avatars and the loading placeholders, because the divider's
 * left edge is calculated from it and has to match the figure that is passed in.
 */
export const ROW_FIGURE_SIZE = 44

interface DirectoryRowProps {
  /** The avatar. */
  figure: ReactElement
  name: string
  /** The second line. It takes up space even if it is empty. */
  detail: string
  /**
   * Replaces the plain detail text with a shimmering one that has the same words.
   */
  working: boolean
  pinned?: boolean
  /**
   * Only dims the name. What a press does for an archived conversation is up to the parent's
   * onPress.
   */
  archived?: boolean
  /** Empty if there is no time to show. */
  time: string
  /**
   * Gives the time the accent colour and the detail the darker ink. While working is true the
   * shimmer has a fixed colour, so only the time shows this state.
   */
  unread: boolean
  /** Draws a line below the row. */
  hasDivider: boolean
  onPress: () => void
  onLongPress: () => void
}

export function DirectoryRow(props: DirectoryRowProps) {
  const { figure, name, detail, working, pinned, archived, time, unread, hasDivider, onPress, onLongPress } =
    props
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <RowButton
      testID="tarnbots-row"
      role="button"
      aria-label={joinAccessibilityLabel(t, name, detail)}
      onPress={onPress}
      {...longPressProps(onLongPress)}
      style={styles.row}
    >
      {figure}
      <View style={styles.texts}>
        <View style={styles.line}>
          <AppText
            variant="uiMedium"
            tone={archived ? 'inkSecondary' : 'ink'}
            numberOfLines={1}
            style={styles.name}
          >
            {name}
          </AppText>
          {pinned && <Icon name="pin" size={13} color={inkHint} />}
          <View style={styles.gap} />
          {time !== '' && (
            <AppText
              variant="caption"
              tone={unread ? 'accent' : 'inkHint'}
              numberOfLines={1}
              style={styles.time}
            >
              {time}
            </AppText>
          )}
        </View>
        {working ? (
          <Shimmer style={styles.working}>{detail}</Shimmer>
        ) : (
          <AppText
            variant="secondary"
            tone={unread ? 'ink' : 'inkSecondary'}
            numberOfLines={1}
            style={styles.detail}
          >
            {detail}
          </AppText>
        )}
      </View>
      {hasDivider && <View style={styles.divider} />}
    </RowButton>
  )
}

/**
 * The negative side margin cancels the padding, so the row is wider than its column while its
 * content stays aligned with it. A long name shrinks and the time doesn't, and the gap view takes
 * the free width, which keeps the time at the right edge. The divider starts after padding, figure
 * and gap, exactly where the texts start, and its absolute position adds no height.
 */
const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 68,
    paddingVertical: space.md,
    paddingHorizontal: space.md,
    marginHorizontal: -space.md,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  texts: { flex: 1, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  name: { flexShrink: 1 },
  gap: { flex: 1 },
  time: { flexShrink: 0 },
  working: { color: colors.inkSecondary },
  detail: { minHeight: typography.secondary.lineHeight },
  divider: {
    position: 'absolute',
    left: space.md + ROW_FIGURE_SIZE + space.lg,
    right: space.md,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.hairline,
  },
}))
