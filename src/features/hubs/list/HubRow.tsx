// One coordinated project in the list, with its menu.
import { memo } from 'react'
import { View } from 'react-native'
import {
  type ProjectNotificationMode,
  shouldShowProjectUnreadBadge,
} from '@/features/projects/preferencesByProject'
import { useT } from '@/i18n'
import { hubActivityStatus } from '@/tarn/adapter/activityStatus'
import type { Hub } from '@/tarn/hubs/hubProjects'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppText } from '@/ui/text/AppText'
import { centeredCircleStyle, RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useHubRowMenu } from './useHubRowMenu'

interface HubRowProps {
  hub: Hub
  /**
   * Adds the pin icon beside the name. The order of the rows is decided by the list, not here.
   */
  pinned: boolean
  /**
   * Muting puts a minus icon beside the name and also takes part in the decision whether the dot
   * is shown.
   */
  notificationMode: ProjectNotificationMode
  /** How long ago something happened in the hub; empty if unknown. */
  age: string
  /**
   * Must keep its identity between renders, and so must `onChanged`. A new function on each render
   * of the list would make `memo` compare unequal and render every row again.
   */
  onOpen: (hub: Hub) => void
  /** Called after an action of the menu has changed the hub on the computer. */
  onChanged: () => Promise<void>
}

/** Memoized, so that a change in one hub doesn't re-render the other rows. */
export const HubRow = memo(function HubRow({
  hub,
  pinned,
  notificationMode,
  age,
  onOpen,
  onChanged,
}: HubRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint, inkSecondary, warning, accent } = useColors()
  // Only the menu gets `onChanged`; pressing the row itself calls `onOpen` and changes nothing on
  // the computer.
  const sections = useHubRowMenu(hub, onChanged)
  // Worked out once, so that the text, its tone, the dot and the spoken description agree with
  // each other.
  const needsYou = hubActivityStatus(hub) === 'waiting'
  // The most urgent state wins, and only one is shown. A paused hub that waits for the user reads
  // "Needs you", a paused one that doesn't reads "Paused", and any other shows its age, such as
  // "4m". With an unknown age this is an empty string, and the line of text is left out.
  const state = needsYou ? t('Needs you') : hub.pausedAt ? t('Paused') : age
  // The dot takes the warning color if the project needs the user, otherwise the accent color.
  const showsDot = shouldShowProjectUnreadBadge(notificationMode, needsYou, hub.working)
  // The result is used twice: `valueProps` goes on the element that shows the text, and the whole
  // value goes into the description of the button. Both are needed for the button to refer to that
  // element.
  const stateAccessibility = useAccessibilityValue(state)
  // Describe the dot to screen readers only if the project is working. If the project needs the user, `state` already
  // says so.
  const work = showsDot && !needsYou ? t('Working…') : undefined
  // Called even when `work` is undefined, because hooks must run in the same order on every
  // render.
  const workAccessibility = useAccessibilityValue(work)
  // The menu is a sibling of the row button, not a child, so that the two are separate targets for
  // touch and for screen readers. In the description, work comes before the state: "Working…",
  // then "4m".
  return (
    <View style={styles.row}>
      <RowButton
        role="button"
        aria-label={hub.name}
        {...combineAccessibilityValues(t, workAccessibility, stateAccessibility)}
        onPress={() => onOpen(hub)}
        style={styles.open}
      >
        <ProjectGlyph icon={hub.coordinatorIcon} color={hub.coordinatorColor} size={40} />
        <View style={styles.texts}>
          <View style={styles.line}>
            <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={styles.name}>
              {hub.name}
            </AppText>
            {pinned && <Icon name="pinFilled" size={13} color={inkHint} />}
            {notificationMode === 'muted' && <Icon name="minus" size={13} color={inkHint} />}
          </View>
          {state !== '' && (
            <AppText
              {...stateAccessibility.valueProps}
              variant="secondary"
              tone={needsYou || hub.pausedAt ? 'warning' : 'inkSecondary'}
              numberOfLines={1}
            >
              {state}
            </AppText>
          )}
        </View>
        {showsDot && (
          <View
            {...workAccessibility.valueProps}
            aria-label={work}
            style={[styles.dot, { backgroundColor: needsYou ? warning : accent }]}
          />
        )}
      </RowButton>
      <ChoiceMenu label={t('Project options')} title={hub.name} sections={sections} popoverWidth={228}>
        <View style={styles.more}>
          <Icon name="more" size={18} color={inkSecondary} />
        </View>
      </ChoiceMenu>
    </View>
  )
})

/**
 * Diameter of the circle around the menu icon, which itself is 18 wide.
 */
const MENU_BUTTON_SIZE = 34

/**
 * `open` pads its content by `space.md` and moves left by the same amount, so the glyph still
 * lines up with the edge of the row while the pressable area reaches past it. `minWidth: 0` and
 * the shrinking name let a long name be cut off instead of pushing the icons and the menu out.
 */
const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  open: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: 64,
    padding: space.md,
    marginLeft: -space.md,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  name: { flexShrink: 1 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  more: { ...centeredCircleStyle(MENU_BUTTON_SIZE), backgroundColor: colors.fillSecondary },
}))
