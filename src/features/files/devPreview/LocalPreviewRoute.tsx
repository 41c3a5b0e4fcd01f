// The route "/preview": shows a live page from a development server on the computer.
import { router, Stack } from 'expo-router'
import { useEffect, useRef, useState } from 'react'
import { ActivityIndicator, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useRetryDownloadOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { allowLocalPreview, isLocalPreviewAllowed } from '@/features/media/allowedLocalPreviews'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { formatUrlForDisplay } from '@/i18n/names'
import { WebFrame } from '@/platform/webFrame'
import { isLoopbackUrl } from '@/tarn/files/loopback'
import { useAppActive } from '@/ui/activity/appActive'
import { ask } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { leaveScreen, useLeaveScreenWhen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { PageHiddenWhileTypingNotice } from '@/ui/PageHiddenWhileTypingNotice'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  elevation,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  useScheme,
} from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { PageLoadingSpinner } from '../DocumentView'
import { fallbackOriginLabel } from './fallbackOriginLabel'

export function LocalPreviewRoute() {
  const params = useRouteParams()
  const [url = '', title = '', threadId = ''] = [params.url, params.title, params.threadId].map(text =>
    text?.trim(),
  )
  /** Opens the computer's screen, where the user can start the server. */
  const openComputerScreen = () =>
    router.push({ pathname: '/remote-screen', params: { mode: 'desktop', ...(threadId && { threadId }) } })
  // Allow only URLs of the computer itself. A link from outside may contain any URL, and the computer would request it.
  const isLocal = isLoopbackUrl(url)
  const isAllowed = usePreviewPermission(url, isLocal)
  const {
    data: session,
    error,
    loading,
    retry,
  } = useMediaCommand('media.localPreviewSession', isLocal && isAllowed ? { url } : null)
  const [reloadCount, setReloadCount] = useState(0)
  /** The value of `reloadCount` when the page last finished loading. */
  const [loadedReloadCount, setLoadedReloadCount] = useState(-1)
  const [hasPageFailed, setHasPageFailed] = useState(false)
  const failed = !isLocal || error !== null || hasPageFailed
  const isOffline = !useIsComputerConnected()
  const origin = session?.originLabel || fallbackOriginLabel(url)

  /**
   * Reloads the page with a new URL from the computer. URLs expire after a while, and when the desktop app restarts.
   */
  const tryAgain = () => {
    setHasPageFailed(false)
    setReloadCount(reloadCount + 1)
    retry()
  }
  // A failed request for the session is repeated by `useMediaCommand`.
  useRetryDownloadOnReconnect(hasPageFailed, tryAgain)
  const isActive = useAppActive()
  const expiresAt = useRef(Number.POSITIVE_INFINITY)
  useEffect(() => {
    const end = Date.parse(session?.expiresAt ?? '')
    // Ignore an expiry time in the past, because the phone's clock may be ahead of the computer's.
    expiresAt.current = end > Date.now() ? end : Number.POSITIVE_INFINITY
  }, [session])
  const reloadIfExpired = useStableCallback(() => {
    if (expiresAt.current < Date.now()) tryAgain()
  })
  // Reload the page if its URL expired while the app was in the background. Otherwise, links on the page would no
  // longer work.
  useEffect(() => {
    if (isActive) reloadIfExpired()
  }, [isActive, reloadIfExpired])
  return (
    <>
      <Stack.Screen options={{ headerShown: false }} />
      <PreviewLayout
        bar={
          <PreviewBar
            text={title ? `${origin} · ${title}` : origin}
            {...{ failed, loading }}
            onRefresh={tryAgain}
            onOpenComputerScreen={openComputerScreen}
          />
        }
      >
        {failed && isLocal && isOffline ? (
          <OfflineNotice />
        ) : failed ? (
          <UnreachableNotice origin={origin} onRetry={tryAgain} onOpenComputerScreen={openComputerScreen} />
        ) : (
          <>
            <WebFrame
              // Each reload creates a new web view.
              key={reloadCount}
              page={session && { uri: session.url }}
              title={title || origin}
              scripts
              typingFallback={<PageHiddenWhileTypingNotice />}
              onLoad={() => {
                setLoadedReloadCount(reloadCount)
                // If the user followed a link after the URL had expired, the loaded page is an error page. Reload it.
                reloadIfExpired()
              }}
              onError={() => setHasPageFailed(true)}
            />
            {!session && isAllowed && <OpeningNotice />}
            {/* Show a spinner until the page has loaded: many servers build a page only when it is requested. */}
            {session && loadedReloadCount !== reloadCount && <PageLoadingSpinner />}
          </>
        )}
      </PreviewLayout>
    </>
  )
}

/** Asks the user before a URL is opened that comes from outside the app. If the user refuses, the page closes. */
function usePreviewPermission(url: string, isLocal: boolean): boolean {
  const t = useT()
  const [allowedUrl, setAllowedUrl] = useState(() => (isLocalPreviewAllowed(url) ? url : null))
  const isAllowed = allowedUrl === url
  const [isRefused, setIsRefused] = useState(false)
  useLeaveScreenWhen(isRefused)
  const askUser = useStableCallback(async () => {
    const question = {
      title: t('Open this page using your computer?'),
      message: t('This link leads to {address}. Your computer will load the page and show it here.', {
        address: formatUrlForDisplay(url),
      }),
      confirm: t('Open'),
    }
    if (!(await ask(question))) return setIsRefused(true)
    allowLocalPreview(url)
    setAllowedUrl(url)
  })
  useEffect(() => {
    if (isLocal && !isAllowed) void askUser()
  }, [isLocal, isAllowed, askUser])
  return isAllowed
}

function PreviewLayout({ bar, children }: { bar: React.ReactNode; children: React.ReactNode }) {
  const { top } = useSafeAreaInsets()
  const { paper } = useColors()
  return (
    <View style={{ flex: 1, paddingTop: top, backgroundColor: paper }}>
      {bar}
      <View style={{ flex: 1 }}>{children}</View>
    </View>
  )
}

interface PreviewBarProps {
  text: string
  failed: boolean
  loading: boolean
  onRefresh: () => void
  onOpenComputerScreen: () => void
}

function PreviewBar({ text, failed, loading, onRefresh, onOpenComputerScreen }: PreviewBarProps) {
  const t = useT()
  const styles = useStyles()
  const { danger, warning, success } = useColors()
  // On a phone in portrait, the label would leave no space for the address.
  const hasRoomForLabel = useWindowDimensions().width >= 480
  return (
    <View style={styles.bar}>
      <CircleButton icon="back" label={t('Back')} onPress={leaveScreen} />
      <View style={styles.status}>
        <View style={[styles.dot, { backgroundColor: failed ? danger : loading ? warning : success }]} />
        <AppText variant="secondary" numberOfLines={1} ellipsizeMode="middle" style={{ flexShrink: 1 }}>
          {text}
        </AppText>
      </View>
      <CircleButton icon="refresh" label={t('Refresh')} onPress={onRefresh} />
      {hasRoomForLabel ? (
        <PillButton tall icon="computer" label={t('Computer screen')} onPress={onOpenComputerScreen} />
      ) : (
        <CircleButton icon="computer" label={t('Computer screen')} onPress={onOpenComputerScreen} />
      )}
    </View>
  )
}

function OpeningNotice() {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={[styles.middle, styles.over]}>
      <ActivityIndicator color={useColors().muted} />
      <AppText tone="muted">{t('Opening local preview…')}</AppText>
    </View>
  )
}

/** The message appears only if the outage lasts for a while. */
function OfflineNotice() {
  const styles = useStyles()
  const message = useNotAvailableOfflineMessage()
  if (message === null) return <OpeningNotice />
  return (
    <View style={styles.middle}>
      <MissingContentNotice reason={message} />
    </View>
  )
}

interface UnreachableNoticeProps {
  origin: string
  onRetry: () => void
  onOpenComputerScreen: () => void
}

function UnreachableNotice({ origin, onRetry, onOpenComputerScreen }: UnreachableNoticeProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.middle}>
      <View role="alert" style={[styles.card, elevation[useScheme()].flat]}>
        <AppText variant="heading" style={CENTERED_TEXT}>
          {t("Couldn't reach local dev server")}
        </AppText>
        <AppText tone="inkSecondary" style={CENTERED_TEXT}>
          {t('Start the server on your computer (for example {origin}), then tap try again.', { origin })}
        </AppText>
        <PillButton
          tall
          variant="strong"
          label={t('Try again')}
          onPress={onRetry}
          style={{ marginTop: space.md }}
        />
        <PillButton tall label={t('Computer screen')} onPress={onOpenComputerScreen} />
      </View>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  status: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    height: sizes.iconButtonVisual,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.lg, padding: space.xxl },
  over: { position: 'absolute', inset: 0, backgroundColor: colors.paper },
  card: {
    width: '100%',
    maxWidth: 380,
    alignItems: 'center',
    gap: space.md,
    padding: space.xxl,
    borderRadius: radii.composer,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  },
}))
