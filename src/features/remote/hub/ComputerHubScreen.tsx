// Page of the paired computer: its status, its live screen, recent chats, and a field to start a new chat. Not
// related to "hubs" in the sense of coordinated projects.
import { router } from 'expo-router'
import { useEffect, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { RefreshControl } from '@/platform/refreshControl'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import type { AnchorRect } from '@/ui/menus/AnchoredPopover'
import { useMeasureTabRender } from '@/ui/perf/useMeasureTabRender'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { motion, space, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { ComputerActivityAndSuggestionRows } from './ComputerActivityAndSuggestionRows'
import { ComputerStatusHeader } from './ComputerStatusHeader'
import {
  computerLocationLabel,
  describeScreenControlStatus,
  mostUrgentRecentChats,
  replaceSuggestion,
} from './computerStatusTexts'
import { DevicePickerPopover } from './DevicePickerPopover'
import { OfflineWakeSheet } from './OfflineWakeSheet'
import { RecentChatRows } from './RecentChatRows'
import { ShrinkingTitle } from './ShrinkingTitle'
import { StartChatField } from './StartChatField'
import { useComputerOverview } from './useComputerOverview'

/**
 * Time until a sheet has closed. On Android, sheets are separate windows, and the keyboard opens only for a field in the
 * topmost window.
 */
const FOCUS_DELAY_MS = motion.sheet
/**
 * Kept outside the component, so renders share one object. The easing is fast at first: after 100
 * of the 200 ms, 1 - 0.5³ = 87.5% of the change is done, so a fade from 1 to 0.35 is already at
 * about 0.43.
 */
const FADE_TIMING = { duration: 200, easing: Easing.out(Easing.cubic) }

/**
 * Connects the parts of the page, which mostly report back through callbacks. Whatever needs the
 * computer goes through one of two paths: when online it acts, otherwise it opens the wake sheet.
 * The draft, the open popover and the open wake sheet are held here, because several parts change
 * them.
 */
export function ComputerHubScreen() {
  useMeasureTabRender('computer')
  const t = useT()
  const { muted } = useColors()
  const { pageTop, bottom } = useSessionInsets()
  useDrawerSwipe()
  const { connected, removed, pairing, computer, refresh, reconnect: connect, openPairing } = useConnection()
  const name = useComputerName() ?? t('Your computer')
  const { overviewStore, overview } = useComputerOverview()
  // The chat rows get allProjects, while the start field gets the narrower selection below.
  // Swapping them would change which projects a chat can be matched with or started in.
  const projects = useWorkspaceSelector(workspace => workspace.allProjects)
  const sessions = useWorkspaceSelector(workspace => workspace.sessions)
  // Recomputed when the sessions change, not on each render, such as those caused by typing in the
  // field.
  const chats = useMemo(() => mostUrgentRecentChats(sessions), [sessions])
  const visibleProjects = useWorkspaceSelector(workspace => workspace.projects)
  const now = useComputerTime()

  // Doubles as the open flag: a rectangle means that the device picker is open at that place, null
  // that it is closed.
  const [devicePickerAnchor, setDevicePickerAnchor] = useState<AnchorRect | null>(null)
  const [isWakeSheetOpen, setWakeSheetOpen] = useState(false)
  // The draft is kept under the key 'launcher' by the draft hook rather than in plain component
  // state. Both typing and choosing a suggestion write to it.
  const [text, setText] = useFieldDraft('launcher')
  const [isStartChatFieldFocused, setStartChatFieldFocused] = useState(false)
  const inputRef = useRef<TextInputHandle>(null)
  // A removed pairing counts as offline even while the connection flag is still set.
  const online = connected && !removed
  const badge = computerLocationLabel(pairing?.identity.origin)

  // Shared by the pull gesture, the header and the wake sheet, so one refreshing flag drives the
  // spinner and the reconnecting state of both. With allSettled, a failed workspace refresh
  // doesn't cut short the overview request, or the other way round.
  const { refreshing, onRefresh: refreshOrReconnect } = usePullToRefresh(() =>
    // While offline, only reconnect. The data is loaded automatically once the connection is back.
    Promise.allSettled(connected ? [refresh(), overviewStore.tryLoad()] : [connect()]),
  )
  const openWakeSheet = () => setWakeSheetOpen(true)
  /** Called when the user has chosen something in a sheet or menu, which is still closing. */
  const focusStartChatField = () => setTimeout(() => inputRef.current?.focus(), FOCUS_DELAY_MS)
  // Passed to the header and to the wake sheet. The offline check lives here, so the header's
  // button can stay pressable and leads to the wake sheet instead.
  const openScreen = () => {
    if (!online) {
      openWakeSheet()
      return
    }
    // Placed after the offline check, so the feedback is given just when the page really opens.
    haptics.selection()
    router.push({ pathname: '/remote-screen', params: { mode: 'desktop' } })
  }
  // A shared value instead of state: scrolling writes it up to about 60 times a second, and the
  // title can follow without rendering this whole page each time.
  const scrollY = useSharedValue(0)
  const chatsOpacity = useSharedValue(1)
  // Dims the recent chats to 0.35 while the start field has focus and brings them back to 1 when
  // it loses it. A change during a running fade starts from the opacity reached so far.
  useEffect(() => {
    chatsOpacity.value = withTiming(isStartChatFieldFocused ? 0.35 : 1, FADE_TIMING)
  }, [chatsOpacity, isStartChatFieldFocused])
  const chatsStyle = useAnimatedStyle(() => ({ opacity: chatsOpacity.value }))
  // The device picker gets a list of exactly one device, this computer, already selected; its id
  // is 'current' while no computer is known. Choosing it focuses the start field when online and
  // opens the wake sheet otherwise. History entries are passed on just in the state 'ready', but
  // suggestions regardless of that state.
  return (
    // Hide the connection message below the header: this page shows a larger one itself.
    <SessionScreen below={null}>
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          gap: space.xxl,
          paddingTop: pageTop + space.lg,
          paddingBottom: bottom + space.lg,
        }}
        showsVerticalScrollIndicator={false}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => {
          scrollY.value = nativeEvent.contentOffset.y
        }}
        refreshControl={
          <RefreshControl
            refreshing={refreshing}
            onRefresh={refreshOrReconnect}
            tintColor={muted}
            colors={[muted]}
          />
        }
      >
        <ShrinkingTitle title={t('Computer')} scrollY={scrollY} />
        <ComputerStatusHeader
          {...{ name, badge, connected, removed }}
          screenControl={describeScreenControlStatus(overview.status)}
          reconnecting={refreshing}
          onOpenDevicePicker={setDevicePickerAnchor}
          onOpenScreen={openScreen}
          onOpenWakeSheet={openWakeSheet}
          onReconnect={refreshOrReconnect}
          onPair={openPairing}
        />
        <StartChatField
          computerName={name}
          projects={visibleProjects}
          online={online}
          text={text}
          onChangeText={setText}
          onFocusChange={setStartChatFieldFocused}
          onOpenWakeSheet={openWakeSheet}
          inputRef={inputRef}
        />
        <Animated.View style={chatsStyle}>
          <RecentChatRows {...{ chats, projects, online, now }} />
        </Animated.View>
        <View>
          <ComputerActivityAndSuggestionRows
            history={overview.historyState === 'ready' ? overview.history : []}
            suggestions={overview.suggestions}
            onSelectSuggestion={prompt => {
              // Hands over the current draft and the full list of suggestions along with the new
              // prompt, so the result can depend on what the field already contains. The result
              // replaces the whole draft.
              setText(replaceSuggestion(text, prompt, overview.suggestions))
              // Runs after the text is set. The focus itself follows FOCUS_DELAY_MS later, when
              // the suggestions sheet is gone.
              focusStartChatField()
            }}
          />
        </View>
      </KeyboardAvoidScroll>
      <DevicePickerPopover
        open={devicePickerAnchor !== null}
        anchor={devicePickerAnchor}
        devices={[
          { id: computer?.id ?? 'current', name, online, removed, badgeLabel: badge, selected: true },
        ]}
        onSelect={device => (device.online ? focusStartChatField() : openWakeSheet())}
        onAddDevice={openPairing}
        onClose={() => setDevicePickerAnchor(null)}
      />
      <OfflineWakeSheet
        open={isWakeSheetOpen}
        computerName={name}
        {...{ connected, removed }}
        reconnecting={refreshing}
        onReconnect={refreshOrReconnect}
        onStartTask={focusStartChatField}
        onOpenScreen={openScreen}
        onPairAgain={openPairing}
        onClose={() => setWakeSheetOpen(false)}
      />
    </SessionScreen>
  )
}
