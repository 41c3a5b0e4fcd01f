// Row of one app, connector, plugin or skill, with a button for its main action.
import { memo } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { AppItem } from '@/tarn/apps/appsListingTypes'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { AppIcon } from '@/ui/artwork/AppIcon'
import { RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { isAdded } from '../appListings'
import { actionLabel, itemDescription, originLabel } from '../appWording'

/**
 * Shows one item as two press targets side by side: the icon and texts open it, and the pill runs
 * its main action. The item's state and the flags from the list together decide the pill's label,
 * look and effect. When there is no action to run, or a sign-in is in progress, the pill opens the
 * item as well instead of calling `onAction`.
 */
interface AppRowProps {
  item: AppItem
  busy: boolean
  /** True while the user is signing in to the item in a browser. */
  isSigningIn: boolean
  /** True if the computer can't be reached. Actions that need the computer are then disabled. */
  isOffline: boolean
  onOpen: (item: AppItem) => void
  onAction: (item: AppItem) => void
}

const ICON_SIZE = 44
/** Left edge of the texts. The dividers between the rows start there. */
export const APP_ROW_TEXT_INSET = ICON_SIZE + space.lg

/**
 * `memo` skips a render while the props are shallowly equal. This helps only if the list passes
 * the same `onOpen` and `onAction` functions each time, for instance while the user types a
 * search.
 */
export const AppRow = memo(function AppRow({
  item,
  busy,
  isSigningIn,
  isOffline,
  onOpen,
  onAction,
}: AppRowProps) {
  const t = useT()
  const styles = useStyles()
  const { name, state } = item
  const description = itemDescription(item)
  const origin = originLabel(item)
  // For screen readers, the button's `aria-label` takes the place of the texts inside it, so the
  // origin and the description are handed over separately.
  const originAccessibility = useAccessibilityValue(origin)
  const descriptionAccessibility = useAccessibilityValue(description)
  // Attention outranks being added: an added item in this state still has an action and gets the
  // warning look.
  const needsUser = state === 'attention'
  // For an added or unavailable item the pill is quiet and stays enabled offline, because it only
  // opens the item. An available item that isn't added is disabled offline, unless its sign-in is
  // in progress.
  const hasNoAction = !needsUser && (isAdded(item) || state === 'unavailable')
  // A sign-in in progress replaces the label but not the warning look, which is tested first
  // below.
  const label = isSigningIn ? t('Signing in…') : actionLabel(item)
  return (
    <View style={styles.row}>
      <RowButton
        role="button"
        aria-label={name}
        {...combineAccessibilityValues(t, originAccessibility, descriptionAccessibility)}
        onPress={() => onOpen(item)}
        style={styles.open}
      >
        <AppIcon item={item} size={ICON_SIZE} />
        <View style={styles.texts}>
          <View style={styles.title}>
            <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flexShrink: 1 }}>
              {name}
            </AppText>
            {origin && (
              <AppText
                {...originAccessibility.valueProps}
                variant="caption"
                tone="inkSecondary"
                numberOfLines={1}
                style={styles.origin}
              >
                {origin}
              </AppText>
            )}
          </View>
          {description !== '' && (
            <AppText
              {...descriptionAccessibility.valueProps}
              variant="secondary"
              tone="inkSecondary"
              numberOfLines={2}
            >
              {description}
            </AppText>
          )}
        </View>
      </RowButton>
      <PillButton
        label={label}
        accessibilityLabel={`${label} ${name}`}
        variant={needsUser ? 'warning' : hasNoAction || isSigningIn ? 'quiet' : 'strong'}
        busy={busy}
        disabled={isOffline && !hasNoAction && !isSigningIn}
        onPress={() => (hasNoAction || isSigningIn ? onOpen(item) : onAction(item))}
        style={styles.action}
      />
    </View>
  )
})

const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  open: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingVertical: space.lg,
    borderRadius: radii.control,
  },
  texts: { flex: 1, minWidth: 0, gap: space.xxs },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  origin: {
    flexShrink: 0,
    paddingHorizontal: space.sm,
    paddingVertical: 1,
    borderRadius: radii.inline,
    overflow: 'hidden',
    backgroundColor: colors.fillSecondary,
  },
  action: { minWidth: 64, paddingHorizontal: space.lg },
}))
