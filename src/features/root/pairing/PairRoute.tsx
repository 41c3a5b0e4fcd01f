// Where a pairing link from outside lands. The connection redeems it; this page says how that went.
import { Stack, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { tMaybe, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { links } from '@/platform/links'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { mayDiscard } from '@/ui/forms/mayDiscard'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { pairingLinkFromParams } from './pairingParams'

const MARK = 56

export function PairRoute() {
  const t = useT()
  const styles = useStyles()
  const { accent } = useColors()
  const router = useRouter()
  const { redeemIncomingPairing, error } = useConnection()
  const [failure, setFailure] = useState<string | null>(null)
  const fromRoute = pairingLinkFromParams(useAddressParams())

  useEffect(() => {
    let current = true
    const goOn = fromHere()
    const redeem = async () => {
      const link = fromRoute ?? links.ofThisPage()
      if (!link) return 'Invalid pairing link'
      const outcome = await redeemIncomingPairing(link)
      if (outcome === 'failed') return 'Pairing failed'
      if (current)
        goOn(async () => {
          if (outcome !== 'declined' && (await mayDiscard())) router.dismissTo('/')
          else leaveScreen()
        })
      return null
    }
    setFailure(null)
    redeem()
      .catch(plainFailure)
      .then(words => current && setFailure(words))
    return () => {
      current = false
    }
  }, [fromRoute, redeemIncomingPairing, router])

  return (
    <View style={styles.page}>
      <Stack.Screen options={{ title: t('Pair this phone') }} />
      <TarnMark size={MARK} />
      {failure === null ? (
        <>
          <ActivityIndicator size="small" color={accent} />
          <AppText tone="muted">{t('Connecting…')}</AppText>
        </>
      ) : (
        <>
          <AppText tone="danger" accessibilityRole="alert" style={styles.failure}>
            {tMaybe(error ?? failure)}
          </AppText>
          <Pressable accessibilityRole="button" accessibilityLabel={t('Back')} onPress={leaveScreen}>
            <AppText tone="accent" style={styles.back}>
              {t('Back')}
            </AppText>
          </Pressable>
        </>
      )}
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
