// The page that opens for a pairing link from outside the app. The connection redeems the link, and this page shows the
// result.
import { Stack } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { tMaybe, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { linkingApi } from '@/platform/linkingApi'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { leaveScreen, useLeaveScreenWhen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { pairingLinkFromParams } from './pairingLinkFromParams'

const LOGO_SIZE = 56

export function PairRoute() {
  const t = useT()
  const styles = useStyles()
  const { accent } = useColors()
  const { redeemIncomingPairing, pairingError, working } = useConnection()
  /** Set once the link has been processed. If `failure` is null, this page closes. */
  const [result, setResult] = useState<{ failure: string | null } | null>(null)
  // A string or null, not the parameters object, so the effect below compares it by value: new
  // parameters that give the same link don't redeem it a second time.
  const fromRoute = pairingLinkFromParams(useRouteParams())

  useEffect(() => {
    // Belongs to this run of the effect. The cleanup turns it off, so the late result of an
    // earlier link can't replace the state of a newer one or close the page. The redemption itself
    // isn't cancelled.
    let isCurrent = true
    const redeem = async () => {
      const link = fromRoute ?? linkingApi.pairingLinkOfPage()
      if (!link) return 'Invalid pairing link'
      // Only 'failed' becomes a message. Other outcomes give null, which closes the page.
      return (await redeemIncomingPairing(link)) === 'failed' ? 'Pairing failed' : null
    }
    // Drops the result of the previous link, so the spinner returns while the next one is
    // redeemed.
    setResult(null)
    // The catch comes before the then, so a thrown error ends up in the result the same way as a
    // returned text.
    redeem()
      .catch(plainFailure)
      .then(failure => isCurrent && setResult({ failure }))
    return () => {
      isCurrent = false
    }
  }, [fromRoute, redeemIncomingPairing])
  // While the result is null, this compares undefined with null and gives false, so the page stays
  // open during the redemption.
  useLeaveScreenWhen(result?.failure === null)

  return (
    <View style={styles.page}>
      <Stack.Screen options={{ title: t('Pair this phone') }} />
      <TarnMark size={LOGO_SIZE} />
      {result?.failure && !working ? (
        <AppText tone="danger" accessibilityRole="alert" style={styles.failure}>
          {tMaybe(pairingError ?? result.failure)}
        </AppText>
      ) : (
        <>
          <ActivityIndicator size="small" color={accent} />
          <AppText tone="muted">{t('Connecting…')}</AppText>
        </>
      )}
      <Pressable accessibilityRole="button" accessibilityLabel={t('Back')} onPress={leaveScreen}>
        <AppText tone="accent" style={styles.back}>
          {t('Back')}
        </AppText>
      </Pressable>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.lg,
    padding: space.xl,
    backgroundColor: colors.paper,
  },
  failure: { textAlign: 'center' },
  back: { padding: space.sm },
}))
