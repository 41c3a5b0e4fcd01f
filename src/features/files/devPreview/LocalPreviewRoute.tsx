// A page that a server on the computer shows to itself, live on the phone.
import { router, Stack } from 'expo-router'
import { useEffect, useRef, useState } from 'react'
import { ActivityIndicator, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { agreeToPreview, isPreviewAgreed } from '@/features/media/agreedPreviews'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { addressName } from '@/i18n/names'
import { WebFrame } from '@/platform/webFrame'
import { isLoopbackUrl } from '@/tarn/files/loopback'
import { useAppActive } from '@/ui/activity/appActive'
import { ask } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { leaveScreen, useLeaveOnce } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { PageIsAway } from '@/ui/PageIsAway'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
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
import { PageIsComing } from '../DocumentView'
import { fallbackOriginLabel } from './originLabel'

export function LocalPreviewRoute() {
  const params = useAddressParams()
  const [url = '', title = '', threadId = ''] = [params.url, params.title, params.threadId].map(text =>
    text?.trim(),
  )
  /** Where the server can be started. */
  const openScreen = () =>
    router.push({ pathname: '/remote-screen', params: { mode: 'desktop', ...(threadId && { threadId }) } })
  // A link from outside may name any site, and the computer would ask it in its own name.
  const isLocal = isLoopbackUrl(url)
  const isAgreed = useAgreed(url, isLocal)
  const {
    data: session,
    error,
    loading,
    retry,
  } = useMediaCommand('media.localPreviewSession', isLocal && isAgreed ? { url } : null)
  const [reloads, setReloads] = useState(0)
  /** Which of them is there. */
  const [loaded, setLoaded] = useState(-1)
  const [broken, setBroken] = useState(false)
  const failed = !isLocal || error !== null || broken
  const origin = session?.originLabel || fallbackOriginLabel(url)

  /** The address holds for a while, and no longer than the computer's app runs. */
  const tryAgain = () => {
    setBroken(false)
    setReloads(reloads + 1)
    retry()
  }
  const isActive = useAppActive()
  const endsAt = useRef(Number.POSITIVE_INFINITY)
  useEffect(() => {
    const end = Date.parse(session?.expiresAt ?? '')
    // To a clock that is ahead of the computer's, each address would have ended before it came.
    endsAt.current = end > Date.now() ? end : Number.POSITIVE_INFINITY
  }, [session])
  const renew = useStableCallback(() => {
    if (endsAt.current < Date.now()) tryAgain()
  })
  // Whoever takes the phone up again after that would follow links that lead nowhere.
  useEffect(() => {
    if (isActive) renew()
  }, [isActive, renew])
  return (
    <>
      <Stack.Screen options={{ headerShown: false }} />
      <Stage
        bar={
          <Bar
            text={title ? `${origin} · ${title}` : origin}
            {...{ failed, loading }}
            onRefresh={tryAgain}
            onScreen={openScreen}
          />
        }
      >
        {failed ? (
          <Unreached origin={origin} onRetry={tryAgain} onScreen={openScreen} />
        ) : (
          <>
            <WebFrame
              // Another round begins with a view of its own.
              key={reloads}
              page={session && { uri: session.url }}
              title={title || origin}
              scripts
              whileTyping={<PageIsAway />}
              onLoad={() => {
                setLoaded(reloads)
                // Also where a link has just led nowhere.
                renew()
              }}
              onError={() => setBroken(true)}
            />
            {!session && isAgreed && <Opening />}
            {/* Many a server builds a page only once somebody asks for it. */}
            {session && loaded !== reloads && <PageIsComing />}
          </>
        )}
      </Stage>
    </>
  )
}

/** A link from elsewhere waits for the user's yes. Without it the page is left. */
function useAgreed(url: string, isLocal: boolean): boolean {
  const t = useT()
  const [agreedTo, setAgreedTo] = useState(() => (isPreviewAgreed(url) ? url : null))
  const isAgreed = agreedTo === url
  const [isRefused, setIsRefused] = useState(false)
  useLeaveOnce(isRefused)
  const answer = useStableCallback(async () => {
    const question = {
      title: t('Open this page using your computer?'),
      message: t('This link leads to {address}. Your computer will load the page and show it here.', {
        address: addressName(url),
      }),
      confirm: t('Open'),
    }
    if (!(await ask(question))) return setIsRefused(true)
    agreeToPreview(url)
    setAgreedTo(url)
  })
  useEffect(() => {
    if (isLocal && !isAgreed) void answer()
  }, [isLocal, isAgreed, answer])
  return isAgreed
}

function Stage({ bar, children }: { bar: React.ReactNode; children: React.ReactNode }) {
  const { top } = useSafeAreaInsets()
  const { paper } = useColors()
  return (
    <View style={{ flex: 1, paddingTop: top, backgroundColor: paper }}>
      {bar}
      <View style={{ flex: 1 }}>{children}</View>
    </View>
  )
}

interface BarProps {
  text: string
  failed: boolean
  loading: boolean
  onRefresh: () => void
  onScreen: () => void
}

function Bar({ text, failed, loading, onRefresh, onScreen }: BarProps) {
  const t = useT()
  const styles = useStyles()
  const { danger, warning, success } = useColors()
  // On an upright phone the words would take the place of the address.
  const isRoomy = useWindowDimensions().width >= 480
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
      {isRoomy ? (
        <PillButton tall icon="computer" label={t('Computer screen')} onPress={onScreen} />
      ) : (
        <CircleButton icon="computer" label={t('Computer screen')} onPress={onScreen} />
      )}
    </View>
  )
}

function Opening() {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={[styles.middle, styles.over]}>
      <ActivityIndicator color={useColors().muted} />
      <AppText tone="muted">{t('Opening local preview…')}</AppText>
    </View>
  )
}

interface UnreachedProps {
  origin: string
  onRetry: () => void
  onScreen: () => void
}

function Unreached({ origin, onRetry, onScreen }: UnreachedProps) {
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
          look="strong"
          label={t('Try again')}
          onPress={onRetry}
          style={{ marginTop: space.md }}
        />
        <PillButton tall label={t('Computer screen')} onPress={onScreen} />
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
