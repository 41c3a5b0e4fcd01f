// The paired computer as a place: how it is, its live screen, and what can be begun there.
import { router } from 'expo-router'
import { useEffect, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { useKeptText } from '@/features/sessions/keptFields'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { RefreshControl } from '@/platform/refreshControl'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import type { AnchorRect } from '@/ui/menus/AnchoredPopover'
import { useTabWork } from '@/ui/perf/useTabWork'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { space, useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { usePull } from '@/ui/usePull'
import { ActivityRows } from './ActivityRows'
import { DevicePickerPopover } from './DevicePickerPopover'
import { badgeLabel, controlWords, recentChats, withIdea } from './hubWords'
import { Launcher } from './Launcher'
import { OfflineWakeSheet } from './OfflineWakeSheet'
import { RecentChats } from './RecentChats'
import { ShrinkingTitle } from './ShrinkingTitle'
import { StatusArea } from './StatusArea'
import { useComputerFacts } from './useComputerFacts'

const FADE = { duration: 200, easing: Easing.out(Easing.cubic) }

export function ComputerHubScreen() {
  useTabWork('computer')
  const t = useT()
  const { muted } = useColors()
  const { pageTop, bottom } = useSessionInsets()
  useDrawerSwipe()
  const { connected, removed, pairing, computer, refresh, reconnect: tryLink, openPairing } = useConnection()
  const name = useComputerName() ?? t('Your computer')
  const { facts, now: told } = useComputerFacts()
  const projects = useInWorkspace(workspace => workspace.allProjects)
  const sessions = useInWorkspace(workspace => workspace.sessions)
  const chats = useMemo(() => recentChats(sessions), [sessions])
  const shownProjects = useInWorkspace(workspace => workspace.projects)
  const now = useMinute()

  const [devices, setDevices] = useState<AnchorRect | null>(null)
  const [waking, setWaking] = useState(false)
  const [text, setText] = useKeptText('launcher')
  const [writing, setWriting] = useState(false)
  const field = useRef<TextInputHandle>(null)
  const online = connected && !removed
  const badge = badgeLabel(pairing?.identity.origin)

  const { refreshing, onRefresh: reconnect } = usePull(() =>
    // Once the link is back, everything is asked for by itself.
    Promise.allSettled(connected ? [refresh(), facts.load()] : [tryLink()]),
  )
  const wake = () => setWaking(true)
  const write = () => field.current?.focus()
  const openScreen = () => {
    if (!online) {
      wake()
      return
    }
    haptics.selection()
    router.push({ pathname: '/remote-screen', params: { mode: 'desktop' } })
  }
  const scrolled = useSharedValue(0)
  const shown = useSharedValue(1)
  useEffect(() => {
    shown.value = withTiming(writing ? 0.35 : 1, FADE)
  }, [shown, writing])
  const quiet = useAnimatedStyle(() => ({ opacity: shown.value }))
  return (
    // Its own words about the link stand larger below.
    <SessionScreen below={null}>
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          gap: space.xxl,
          paddingTop: pageTop + space.lg,
          paddingBottom: bottom + space.lg,
        }}
        showsVerticalScrollIndicator={false}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => {
          scrolled.value = nativeEvent.contentOffset.y
        }}
        refreshControl={
          <RefreshControl refreshing={refreshing} onRefresh={reconnect} tintColor={muted} colors={[muted]} />
        }
      >
        <ShrinkingTitle title={t('Computer')} scrolled={scrolled} />
        <StatusArea
          {...{ name, badge, connected, removed }}
          control={controlWords(told.status)}
          reconnecting={refreshing}
          onDevices={setDevices}
          onScreen={openScreen}
          onWake={wake}
          onReconnect={reconnect}
          onPair={openPairing}
        />
        <Launcher
          computerName={name}
          projects={shownProjects}
          online={online}
          text={text}
          onText={setText}
          onFocusChange={setWriting}
          onWake={wake}
          field={field}
        />
        <Animated.View style={quiet}>
          <RecentChats {...{ chats, projects, online, now }} />
        </Animated.View>
        <View>
          <ActivityRows
            history={told.historyState === 'ready' ? told.history : []}
            suggestions={told.suggestions}
            onSuggestion={prompt => {
              setText(withIdea(text, prompt, told.suggestions))
              write()
            }}
          />
        </View>
      </KeyboardAvoidScroll>
      <DevicePickerPopover
        open={devices !== null}
        anchor={devices}
        devices={[
          { id: computer?.id ?? 'current', name, online, removed, badgeLabel: badge, selected: true },
        ]}
        onSelect={device => (device.online ? write() : wake())}
        onAddDevice={openPairing}
        onClose={() => setDevices(null)}
      />
      <OfflineWakeSheet
        open={waking}
        computerName={name}
        {...{ connected, removed }}
        reconnecting={refreshing}
        onReconnect={reconnect}
        onStartTask={write}
        onOpenScreen={openScreen}
        onPairAgain={openPairing}
        onClose={() => setWaking(false)}
      />
    </SessionScreen>
  )
}
