// The QR code for a sign-in. If there is no image, shows a link to the page that the code would open.
import { Image } from 'expo-image'
import { ActivityIndicator, View } from 'react-native'
import { t, useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT, CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { centeredSquareStyle, RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'
import { openOutsideApp } from '../openOutsideApp'
import type { QrCodeSignInState } from './qrSignIn'

/**
 * The state is passed in whole, but only its image and its two URLs are read.
 */
interface ServiceSignInQrCodeProps {
  serviceName: string
  state: QrCodeSignInState
  /**
   * The sheet passes a forced `begin`, which sets the phase to `loading`. This component therefore
   * disappears until the new code arrives, and the old code can't be scanned by mistake in the
   * meantime.
   */
  onRefresh: () => void
}

/**
 * Sets the image's size and, with `space.xl` added on both sides, the card's. The padding leaves a
 * white margin around the code.
 */
const QR_CODE_SIZE = 212

/**
 * Chooses between image and link by `image` alone: when there is an image, `verificationUrl` is
 * not shown even if it is known. The status row and the refresh button appear in both cases, since
 * polling continues either way.
 */
export function ServiceSignInQrCode({ serviceName, state, onRefresh }: ServiceSignInQrCodeProps) {
  const styles = useStyles()
  const { muted } = useColors()
  // `image` is also null if the computer sent something other than an inline image, so the link
  // has to be enough to finish the sign-in.
  const { image, verificationUrl, noticeUrl } = state
  return (
    <View style={styles.code}>
      <View style={styles.card}>
        {image ? (
          <Image
            source={image}
            contentFit="contain"
            accessible
            accessibilityLabel={t(
              { en: '{name} QR sign-in code', zh: '{name} 授权二维码' },
              { name: serviceName },
            )}
            style={{ width: QR_CODE_SIZE, height: QR_CODE_SIZE }}
          />
        ) : (
          verificationUrl && (
            <View style={styles.link}>
              <AppText variant="secondary" style={[CENTERED_TEXT, TEXT_ON_WHITE]}>
                {t({ en: 'Open the authorization link to finish:', zh: '请打开以下授权链接完成确认：' })}
              </AppText>
              <AppText
                variant="caption"
                selectable
                numberOfLines={3}
                style={[CENTERED_TRUNCATED_TEXT, TEXT_ON_WHITE]}
              >
                {verificationUrl}
              </AppText>
            </View>
          )
        )}
      </View>
      {!image && verificationUrl && <LinkButtons url={verificationUrl} />}
      <View style={styles.status}>
        <ActivityIndicator aria-hidden size="small" color={muted} />
        <AppText variant="uiMedium" tone="ink" style={{ flexShrink: 1 }}>
          {t(
            { en: 'Scan with the {name} app to authorize…', zh: '请使用 {name} App 扫码授权…' },
            { name: serviceName },
          )}
        </AppText>
      </View>
      <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
        {t({
          en: 'This window will finish automatically once you confirm on your phone.',
          zh: '在手机上确认授权后，此处将自动完成连接。',
        })}
        {noticeUrl && ' '}
        {noticeUrl && (
          <AppText
            variant="secondary"
            tone="accent"
            role="link"
            onPress={() => void openOutsideApp(noticeUrl)}
          >
            {t({ en: 'Usage notice', zh: '使用说明' })}
          </AppText>
        )}
      </AppText>
      <PillButton
        tall
        icon="refresh"
        label={t({ en: 'Refresh QR code', zh: '刷新二维码' })}
        onPress={onRefresh}
      />
    </View>
  )
}

/**
 * Passed to `useCopyToClipboard` in milliseconds, so 1.6 seconds.
 */
const COPIED_MS = 1600

/**
 * Rendered only when there is no image. Opening the link goes through `openOutsideApp`, which
 * rejects anything but a web link, because the URL comes from the computer. Copying has no such
 * check.
 */
function LinkButtons({ url }: { url: string }) {
  const t = useT()
  const { isCopied, copy } = useCopyToClipboard(url, COPIED_MS)
  return (
    <View style={{ flexDirection: 'row', gap: space.md }}>
      <PillButton
        tall
        variant="strong"
        label={t({ en: 'Open link', zh: '打开链接' })}
        onPress={() => void openOutsideApp(url)}
      />
      <PillButton
        tall
        label={isCopied ? t('Copied') : t({ en: 'Copy link', zh: '复制链接' })}
        onPress={() => {
          // Confirms the press itself, without waiting for the copy to finish. The changed label
          // is what reports the copy.
          haptics.selection()
          void copy()
        }}
      />
    </View>
  )
}

/** QR codes scan reliably only on white, so the card is also white in dark mode. */
const WHITE = '#ffffff'
/**
 * A fixed dark colour instead of one from the theme, because the card behind it stays white while
 * theme colours change with the mode.
 */
const TEXT_ON_WHITE = { color: '#1c1c1a' }

/**
 * The card has a fixed size, so it takes the same space whether it holds the image or the link.
 */
const useStyles = themedStyles(colors => ({
  code: { alignItems: 'center', gap: space.lg },
  card: {
    ...centeredSquareStyle(QR_CODE_SIZE + 2 * space.xl),
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
    backgroundColor: WHITE,
  },
  status: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  link: { alignItems: 'center', gap: space.lg, padding: space.lg },
}))
