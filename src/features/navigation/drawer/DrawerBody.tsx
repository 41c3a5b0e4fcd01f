// The drawer itself: its list under two bars, its search, and the menus of its rows.
import { memo, useDeferredValue, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import type { RecentChat } from '@/features/sessions/recentConversations'
import { HEADER_GAP, HEADER_HEIGHT } from '@/features/shell/frame/layoutRules'
import { ledAway } from '@/features/shell/ledAway'
import { openConversationFromPage } from '@/features/shell/navigate'
import { onTarnbotCreated } from '@/features/tarnbots/tarnbotCreated'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { GradualFade } from '@/ui/navigation/GradualFade'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { BottomBar, BrandRow, DrawerSearchField } from './DrawerBars'
import { DrawerList } from './DrawerList'
import { ChatRowMenu, ProjectMenu } from './DrawerMenus'
import type { DrawerPage, DrawerProject } from './drawerData'
import type { DrawerWays } from './useDrawerWays'
import { useSearchMode } from './useSearchMode'

interface DrawerBodyProps {
  open: boolean
  /** The address whose rows are marked. */
  path: string
  ways: DrawerWays
  spacePages: readonly DrawerPage[]
}

/** Room under the bottom bar where the phone asks for less. */
const LEAST_BOTTOM = 12

export const DrawerBody = memo(function DrawerBody({ open, path, ways, spacePages }: DrawerBodyProps) {
  const styles = useStyles()
  const { frame } = useColors()
  const insets = useSafeAreaInsets()
  const input = useRef<TextInputHandle>(null)
  const { searching, text, setText, begin, leave } = useSearchMode(open, () => input.current?.blur())
  const query = useDeferredValue(text.trim())
  const [menuRow, showChatMenu] = useState<RecentChat | null>(null)
  const [menuProject, showProjectMenu] = useState<DrawerProject | null>(null)
  useNewTarnbots(ways)
  useEffect(
    () =>
      ledAway.subscribe(() => {
        showChatMenu(null)
        showProjectMenu(null)
      }),
    [],
  )

  const top = insets.top + HEADER_GAP
  const listTop = top + HEADER_HEIGHT + space.md
  const under = Math.max(insets.bottom, LEAST_BOTTOM)
  const bottomBand = under + sizes.touch + space.lg
  return (
    <View style={styles.drawer}>
      <KeyboardAvoid enabled={searching} behavior="padding" style={styles.list}>
        <DrawerList
          query={query}
          path={path}
          spacePages={spacePages}
          ways={ways}
          top={listTop}
          bottom={bottomBand + space.lg}
          onChatMenu={showChatMenu}
          onProjectMenu={showProjectMenu}
        />
      </KeyboardAvoid>
      <View style={[styles.topBand, { height: listTop }]} />
      <View style={[styles.bar, { top, height: HEADER_HEIGHT }]}>
        {searching ? (
          <DrawerSearchField value={text} onChangeText={setText} onClose={leave} inputRef={input} />
        ) : (
          <BrandRow ways={ways} />
        )}
      </View>
      <GradualFade edge="bottom" height={bottomBand + space.xl} solid={under} color={frame} />
      <View style={[styles.bar, { bottom: under, height: sizes.touch }]}>
        <BottomBar ways={ways} searching={searching} onSearch={searching ? leave : begin} />
      </View>
      <ChatRowMenu row={menuRow} onClose={() => showChatMenu(null)} ways={ways} />
      <ProjectMenu project={menuProject} onClose={() => showProjectMenu(null)} ways={ways} />
    </View>
  )
})

function useNewTarnbots({ visit }: DrawerWays): void {
  useEffect(
    () =>
      onTarnbotCreated(tarnbotId =>
        visit(() => openConversationFromPage({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })),
      ),
    [visit],
  )
}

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
