// Content of the drawer: the list between its two bars, the search field, and the menus of the rows.
import { memo, useDeferredValue, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import type { RecentChatEntry } from '@/features/sessions/recentConversations'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { HEADER_GAP, HEADER_HEIGHT } from '@/features/shell/frame/headerAndFooterLayout'
import { onTarnbotCreated } from '@/features/tarnbots/tarnbotCreationNotifier'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { GradualFade } from '@/ui/navigation/GradualFade'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { DrawerBottomBar, DrawerHeader, DrawerSearchField } from './DrawerBars'
import { DrawerList } from './DrawerList'
import { DrawerChatMenu, DrawerProjectMenu } from './DrawerMenus'
import type { DrawerProject, SpacePageSummary } from './drawerItems'
import type { DrawerNavigation } from './useDrawerNavigation'
import { useDrawerSearch } from './useDrawerSearch'

/**
 * Stacks the drawer's layers and holds the state that they share. The list fills the whole height,
 * and the bars float above it, so the list gets their heights as insets. Search text goes from the
 * field through useDrawerSearch to the list as a trimmed, deferred query. Long presses come back
 * up from the list as a chat or project kept in state here, which opens the matching menu.
 */
interface DrawerBodyProps {
  open: boolean
  /** Path of the current page. Its row is highlighted. */
  path: string
  navigation: DrawerNavigation
  spacePages: readonly SpacePageSummary[]
}

/** Minimum margin below the bottom bar, for phones with a smaller bottom inset. */
const MIN_BOTTOM_MARGIN = 12

/**
 * While the drawer is closed, WorkspaceDrawer passes a delayed path. Thanks to `memo`, a page
 * change then doesn't render this tree until that path changes too. This works only as long as
 * `navigation` and `spacePages` keep their identity between renders.
 */
export const DrawerBody = memo(function DrawerBody({ open, path, navigation, spacePages }: DrawerBodyProps) {
  const styles = useStyles()
  const { frame } = useColors()
  const insets = useSafeAreaInsets()
  const input = useRef<TextInputHandle>(null)
  // The field is mounted only during a search, so the ref can be null when the callback runs. In
  // that case, the blur does nothing.
  const { searching, text, setText, openSearch, closeSearch } = useDrawerSearch(open, () =>
    input.current?.blur(),
  )
  // The field shows `text` at once, while the list may lag behind with the previous query, which
  // keeps typing responsive. Text of only spaces is trimmed to an empty query, so the list keeps
  // its normal rows until a real character is typed.
  const query = useDeferredValue(text.trim())
  // The chat whose menu is open, or null for no menu. The value is both the content and the open
  // state, so closing means setting null. The same goes for `menuProject`.
  const [menuRow, showChatMenu] = useState<RecentChatEntry | null>(null)
  const [menuProject, showProjectMenu] = useState<DrawerProject | null>(null)
  useOpenNewTarnbots(navigation)
  useEffect(
    () =>
      closeOverlaysRequestedListeners.subscribe(() => {
        showChatMenu(null)
        showProjectMenu(null)
      }),
    [],
  )

  const top = insets.top + HEADER_GAP
  const listTop = top + HEADER_HEIGHT + space.md
  // A bottom inset of 34 stays 34, and an inset of 0 becomes 12.
  const bottomMargin = Math.max(insets.bottom, MIN_BOTTOM_MARGIN)
  // The space that the bottom bar takes from the lower edge of the drawer. The list adds a further
  // `space.lg` to it, so that its last row can be scrolled clear of the buttons.
  const bottomBarHeight = bottomMargin + sizes.touch + space.lg
  return (
    <View style={styles.drawer}>
      <KeyboardAvoid enabled={searching} behavior="padding" style={styles.list}>
        <DrawerList
          query={query}
          path={path}
          spacePages={spacePages}
          navigation={navigation}
          topInset={listTop}
          bottomInset={bottomBarHeight + space.lg}
          onOpenChatMenu={showChatMenu}
          onOpenProjectMenu={showProjectMenu}
        />
      </KeyboardAvoid>
      <View style={[styles.topBand, { height: listTop }]} />
      <View style={[styles.bar, { top, height: HEADER_HEIGHT }]}>
        {searching ? (
          <DrawerSearchField value={text} onChangeText={setText} onClose={closeSearch} inputRef={input} />
        ) : (
          <DrawerHeader navigation={navigation} />
        )}
      </View>
      <GradualFade edge="bottom" height={bottomBarHeight + space.xl} solid={bottomMargin} color={frame} />
      <View style={[styles.bar, { bottom: bottomMargin, height: sizes.touch }]}>
        <DrawerBottomBar
          navigation={navigation}
          searching={searching}
          onSearch={searching ? closeSearch : openSearch}
        />
      </View>
      <DrawerChatMenu row={menuRow} onClose={() => showChatMenu(null)} navigation={navigation} />
      <DrawerProjectMenu
        project={menuProject}
        onClose={() => showProjectMenu(null)}
        navigation={navigation}
      />
    </View>
  )
})

/**
 * Opens the page of a newly created Tarnbot. The subscription lasts as long as the drawer's body
 * is mounted, which includes the time while the drawer is closed. The effect depends on `visit`
 * alone, so it subscribes again only when that function changes.
 */
function useOpenNewTarnbots({ visit }: DrawerNavigation): void {
  useEffect(
    () =>
      onTarnbotCreated(tarnbotId =>
        visit(() => openConversationFromPage({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })),
      ),
    [visit],
  )
}

/**
 * `topBand` is opaque and hides rows that scroll up behind the top bar. It has to come after the
 * list and before the bar in the tree, because later siblings are painted on top. Neither the band
 * nor the empty parts of the bars take touches, so the list can still be dragged there.
 */
const useStyles = themedStyles(colors => ({
  drawer: { flex: 1, backgroundColor: colors.frame },
  list: { flex: 1 },
  topBand: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    backgroundColor: colors.frame,
    pointerEvents: 'none',
  },
  bar: {
    position: 'absolute',
    left: sizes.screenPadding,
    right: 20,
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
}))
