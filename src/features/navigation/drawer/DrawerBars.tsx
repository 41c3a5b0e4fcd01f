// The bars above and below the drawer's list: the name of the computer at the top; new chat, search and settings at the
// bottom.
import { router } from 'expo-router'
import type { ReactNode, Ref } from 'react'
import { Platform, Pressable, View } from 'react-native'
import { useComputerName } from '@/features/connection/useComputerName'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { newChatRequestedListeners, openNewChat } from '@/features/shell/chatNavigation'
import { useShellT } from '@/features/shell/places/appShellTexts'
import { useT } from '@/i18n'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { SearchField } from '@/ui/search/SearchField'
import { AppText } from '@/ui/text/AppText'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { centeredSquareStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { navigateToTab } from '../tabs/navigateToTab'
import type { DrawerNavigation } from './useDrawerNavigation'

/**
 * Draws the drawer's fixed controls and turns presses on them into calls on the shared
 * DrawerNavigation. Nothing here holds state. DrawerBody passes in the search text and the
 * searching flag, and it shows either the header or the search field in the top bar, while the
 * bottom bar stays in place for both. The handlers ask for the current path at the moment of a
 * press, so they decide by the page on display then, not by the one at the last render.
 */
export function DrawerHeader({ navigation }: { navigation: DrawerNavigation }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.ends}>
      <View style={styles.brand}>
        <TarnMark size={24} />
        <AppText variant="heading" tone="ink">
          {t('Tarn')}
        </AppText>
      </View>
      <View style={styles.computerSide}>
        <ComputerPill navigation={navigation} />
        {Platform.OS === 'web' && navigation.closable && (
          <RowButton
            accessibilityRole="button"
            accessibilityLabel={t('Close')}
            hitSlop={6}
            onPress={() => {
              haptics.selection()
              navigation.close()
            }}
            style={styles.close}
          >
            <Icon name="close" size={sizes.iconSm} color={inkSecondary} />
          </RowButton>
        )}
      </View>
    </View>
  )
}

/**
 * The dot shows the connection by colour alone, which a screen reader can't convey. The
 * accessibility label therefore joins the name and the state into one phrase, while the visible
 * text has only the name.
 */
function ComputerPill({ navigation }: { navigation: DrawerNavigation }) {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const connected = useIsComputerConnected()
  // The fallback applies when the name is null or undefined. An empty name would be shown as it
  // is.
  const name = useComputerName() ?? t('Your computer')
  const label = t('{name}, {state}', { name, state: shellT(connected ? 'drawer.online' : 'drawer.offline') })
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={6}
      onPress={() => navigation.leave(() => navigateToTab(navigation.path(), 'computer'))}
      style={({ pressed }) => [styles.computer, pressed && styles.pressed]}
    >
      <View style={[styles.dot, connected && styles.online]} />
      <AppText variant="captionMedium" tone="inkSecondary" numberOfLines={1} style={styles.computerName}>
        {name}
      </AppText>
    </Pressable>
  )
}

interface DrawerBottomBarProps {
  navigation: DrawerNavigation
  searching: boolean
  /**
   * Called for opening as well as for closing the search. DrawerBody passes the matching function
   * for the current value of `searching`, so the bar doesn't have to choose.
   */
  onSearch: () => void
}

/**
 * The row spans the whole width, but only the button and the capsule at its ends take touches.
 * With `box-none` on the row, a touch in the gap between them reaches the list underneath, which
 * scrolls behind this bar.
 */
export function DrawerBottomBar({ navigation, searching, onSearch }: DrawerBottomBarProps) {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const { ink, accent, paper } = useColors()
  const startChat = () => {
    haptics.selection()
    // Only the exact path '/' counts as the page for new chats. There, the drawer closes and the
    // listeners are told, without any navigation. From another path, such as '/settings',
    // `openNewChat` runs through `visit` instead.
    if (navigation.path() === '/') {
      navigation.close()
      // The page for new chats is already open. Notify it, so that it can focus its text field.
      newChatRequestedListeners.notify()
    } else navigation.visit(() => openNewChat())
  }
  return (
    <View style={[styles.ends, styles.passesTouches]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={shellT('drawer.newChat')}
        onPress={startChat}
        style={({ pressed }) => [styles.newChat, pressed && styles.newChatPressed]}
      >
        <Icon name="compose" size={sizes.iconSm} color={paper} />
        <AppText variant="uiMedium" tone="paper" numberOfLines={1}>
          {shellT('drawer.newShort')}
        </AppText>
      </Pressable>
      <View style={styles.capsule}>
        <RoundButton
          label={searching ? t('Close search') : shellT('drawer.searchButton')}
          selected={searching}
          onPress={() => {
            haptics.selection()
            onSearch()
          }}
        >
          <Icon name="search" color={searching ? accent : ink} />
        </RoundButton>
        <RoundButton
          label={shellT('drawer.settings')}
          onPress={() => navigation.visit(() => openSettings(navigation))}
        >
          <Icon name="settings" color={ink} />
        </RoundButton>
      </View>
    </View>
  )
}

/**
 * Opens the settings, or returns to their first page if they are already open. This can happen because a pinned drawer
 * stays visible next to them.
 */
function openSettings({ path }: DrawerNavigation): void {
  // The prefix test also covers pages below the settings. On '/settings' or one of its subpages,
  // `dismissTo` goes back to the first page instead of stacking a second copy of it, so that going
  // back from there doesn't lead through the settings twice. From other paths, the settings are
  // pushed on top of the current page.
  if (path().startsWith('/settings')) router.dismissTo('/settings')
  else router.push('/settings')
}

interface RoundButtonProps {
  label: string
  /**
   * Left out for buttons that only perform an action, like the one for the settings. The search
   * button passes true or false, because it stays highlighted while the search is open.
   */
  selected?: boolean
  onPress: () => void
  children: ReactNode
}

/**
 * The child is just an icon, so `label` is the only text that assistive technology gets for the
 * button. `selected` drives both the accessibility state and the background, which keeps the two
 * in step.
 */
function RoundButton({ label, selected, onPress, children }: RoundButtonProps) {
  const styles = useStyles()
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={[styles.round, selected && styles.selected]}
    >
      {children}
    </RowButton>
  )
}

interface DrawerSearchFieldProps {
  value: string
  onChangeText: (text: string) => void
  onClose: () => void
  /**
   * Owned by DrawerBody, which uses it to blur the field from the callback that it hands to
   * useDrawerSearch.
   */
  inputRef: Ref<TextInputHandle | null>
}

/**
 * The props are spread straight into SearchField, so their names have to match the ones it
 * expects. DrawerBody mounts this field only while searching. `autoFocus` therefore takes effect
 * each time the search opens, and no separate focus call is needed.
 */
export function DrawerSearchField(props: DrawerSearchFieldProps) {
  const t = useT()
  const shellT = useShellT()
  return (
    <SearchField
      {...props}
      placeholder={shellT('drawer.searchPlaceholder')}
      label={t('Search conversations')}
      autoFocus
    />
  )
}

/**
 * A long computer name must not push the app's name or the close button out of the header. For
 * this, `computerSide`, `computer` and `computerName` all have `flexShrink`, and the pill ends at
 * a width of 150, so the single line of text is cut off instead. The round buttons are 4 smaller
 * than the capsule around them, which leaves 2 above and below each.
 */
const useStyles = themedStyles(colors => ({
  ends: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  passesTouches: { pointerEvents: 'box-none' },
  brand: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  computerSide: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: space.xs },
  computer: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    maxWidth: 150,
    minHeight: 32,
    paddingHorizontal: space.md,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { backgroundColor: colors.fillHover },
  computerName: { flexShrink: 1 },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.inkHint },
  online: { backgroundColor: colors.success },
  close: { ...centeredSquareStyle(sizes.touch - space.sm), borderRadius: radii.pill },
  newChat: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    height: sizes.touch,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.ink,
  },
  newChatPressed: { opacity: 0.78 },
  capsule: {
    flexDirection: 'row',
    alignItems: 'center',
    height: sizes.touch,
    paddingHorizontal: space.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.surface,
  },
  round: { ...centeredSquareStyle(sizes.touch - 4), borderRadius: radii.pill },
  selected: { backgroundColor: colors.fillActive },
}))
