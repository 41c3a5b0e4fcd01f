// Sheet in which the user chooses the main pages that are pinned to the tab bar.
import { useState } from 'react'
import { View } from 'react-native'
import { PLACES, type Place, placeLabel } from '@/features/shell/places/navigationDestinations'
import { useLanguage, useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { MAX_PINNED_TABS, resetTabs, useTabs } from './pinnedTabs'

interface NavBarSheetProps {
  open: boolean
  onClose: () => void
}

/**
 * Both texts take the limit from MAX_PINNED_TABS, so with a limit of 2 the full hint reads "2/2
 * pinned".
 */
const HINTS = {
  en: {
    room: `Pin up to ${MAX_PINNED_TABS}`,
    full: `${MAX_PINNED_TABS}/${MAX_PINNED_TABS} pinned — unpin one first`,
  },
  zh: {
    room: `最多固定 ${MAX_PINNED_TABS} 个`,
    full: `已满 ${MAX_PINNED_TABS}/${MAX_PINNED_TABS}，请先取消一项`,
  },
}

/**
 * Each press changes the stored tabs at once, so there is nothing to save or undo when the sheet
 * closes. The counter, the check marks and the dimmed rows all come from the same list in useTabs.
 */
export function NavBarSheet({ open, onClose }: NavBarSheetProps) {
  const t = useT()
  const styles = useStyles()
  const hints = HINTS[useLanguage()]
  const { tabs, full, pinned, pin, unpin } = useTabs()
  /** True after the user has tried to pin another page while the tab bar was full. */
  const [refused, setRefused] = useState(false)
  // The warning also needs a full bar, so it goes away as soon as a slot is free, even if no row
  // was pressed.
  const isRefused = refused && full

  // Unpinning always has room. With 2 of 2 pinned, pressing a pinned row removes it, while
  // pressing a third page changes nothing except the hint and gives a warning haptic.
  const togglePlace = (place: Place) => {
    const isPinned = pinned(place.id)
    const hasRoom = isPinned || !full
    // Set on every press, so that a successful one clears the warning of an earlier refusal.
    setRefused(!hasRoom)
    if (!hasRoom) {
      haptics.warning()
      return
    }
    haptics.selection()
    // The result of pin can be ignored, because room was checked above. It also checks the latest
    // stored list itself, so a press based on an outdated render can't exceed the limit.
    if (isPinned) unpin(place.id)
    else pin(place.id)
  }
  return (
    <ScrollableSheet
      open={open}
      onClose={() => {
        // The sheet is controlled by its open prop and can stay mounted while closed. Without
        // this, the old warning could still be there at the next opening.
        setRefused(false)
        onClose()
      }}
      title={t('Navigation bar')}
      maxHeight="76%"
      headerRight={
        <AppText variant="captionMedium" tone="inkSecondary" style={[tabularNums, styles.badge]}>
          {`${tabs.length}/${MAX_PINNED_TABS}`}
        </AppText>
      }
    >
      <ChoiceCard>
        {PLACES.map(place => (
          <PlaceRow
            key={place.id}
            place={place}
            pinned={pinned(place.id)}
            full={full}
            onPress={() => togglePlace(place)}
          />
        ))}
      </ChoiceCard>
      <AppText
        variant="secondary"
        tone={isRefused ? 'warning' : 'inkSecondary'}
        aria-live="polite"
        style={styles.hint}
      >
        {isRefused ? hints.full : hints.room}
      </AppText>
      <View style={styles.reset}>
        <PillButton
          label={t('Reset to default')}
          onPress={() => {
            // The default list fills both slots, so the bar is full after a reset. An earlier
            // refusal would therefore keep its warning on display if it weren't cleared here.
            setRefused(false)
            haptics.selection()
            resetTabs()
          }}
        />
      </View>
    </ScrollableSheet>
  )
}

interface PlaceRowProps {
  place: Place
  pinned: boolean
  full: boolean
  onPress: () => void
}

/**
 * Row of a main page. It can be pressed even if the tab bar is full, because the sheet then explains why the page can't
 * be pinned.
 */
function PlaceRow({ place, pinned, full, onPress }: PlaceRowProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const label = placeLabel(place.id)
  // Pinned rows are never dimmed, since unpinning them is the way to make room.
  const isDisabled = full && !pinned
  return (
    <RowButton
      role="checkbox"
      aria-checked={pinned}
      aria-disabled={isDisabled}
      aria-label={label}
      onPress={onPress}
      style={[styles.row, isDisabled && styles.disabled]}
    >
      <Icon name={place.icon} size={sizes.icon} />
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
      {pinned && <Icon name="check" size={sizes.icon} color={accent} />}
    </RowButton>
  )
}

/**
 * The label takes all free width in its row. This keeps the check mark at the far edge, and a long
 * name is cut to one line instead of pushing it out.
 */
const useStyles = themedStyles(colors => ({
  badge: {
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
    overflow: 'hidden',
  },
  row: {
    minHeight: sizes.row,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: space.xl,
  },
  disabled: { opacity: 0.4 },
  label: { flex: 1 },
  hint: { paddingHorizontal: space.xl, paddingTop: space.lg },
  reset: { alignItems: 'center', paddingTop: space.xl },
}))
