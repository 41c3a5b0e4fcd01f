// Shows an image from the computer, or from a URL that the caller provides.
import { use, useEffect, useRef, useState } from 'react'
import { ActivityIndicator, Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useRetryDownloadOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { useT } from '@/i18n'
import { ExternalPicture } from '@/platform/externalPicture'
import { type ObservedView, whenNearViewport } from '@/platform/nearViewport'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerUrls'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { LocalImage } from './LocalImage'
import { FileReloadKeyContext, useMediaSource, useResolvedUriSource } from './useMediaSource'

export interface RemoteImageProps {
  mediaRef?: MediaRef
  /** Used instead of `mediaRef`. */
  directSource?: UriSource
  label?: string
  style?: StyleProp<ViewStyle>
  /** Default "cover". */
  resizeMode?: 'cover' | 'contain'
  /** Default "card". The variant "viewer" is dark in every theme and has a button to try again. */
  variant?: 'card' | 'viewer'
  /** Called with the size of the image in pixels, each time that the image has loaded. */
  onSize?: (width: number, height: number) => void
}

export function RemoteImage(props: RemoteImageProps) {
  const { mediaRef, directSource, label, style, resizeMode = 'cover', variant = 'card', onSize } = props
  const { muted, faint } = useColors()
  const [reloadCount, setReloadCount] = useState(0)
  const [brokenUri, setBrokenUri] = useState('')
  const box = useRef<ObservedView>(null)
  // A text may contain hundreds of images. Each is requested only when the reader comes near it, and so is its newer
  // version after the reload key has changed.
  const reloadKey = use(FileReloadKeyContext)
  const [nearSince, setNearSince] = useState<string | null>(null)
  const isNear = variant === 'viewer' || nearSince === reloadKey
  useEffect(() => {
    if (!isNear && box.current) return whenNearViewport(box.current, () => setNearSince(reloadKey))
  }, [isNear, reloadKey])
  const direct = useResolvedUriSource(directSource ?? null, reloadCount, isNear)
  const fromComputer = useMediaSource((!directSource && mediaRef) || null, reloadCount, true, isNear)
  const { source, error } = directSource ? direct : fromComputer
  const isBroken = source !== null && source.uri === brokenUri
  const failed = error !== null || isBroken
  const retry = () => {
    setBrokenUri('')
    setReloadCount(reloadCount + 1)
  }
  useRetryDownloadOnReconnect(isBroken, retry)
  const isDisconnected = !useIsComputerConnected()

  if (failed && variant === 'viewer') return <ViewerErrorNotice style={style} onRetry={retry} />
  // In browsers, an image on another host isn't downloaded, so its source is still a URL. Browsers don't let the app
  // load such images directly.
  const isExternal = source !== null && /^https?:/i.test(source.uri)
  const fallbackProps = (failed || !source || isExternal) && { role: 'img' as const, 'aria-label': label }
  return (
    <View ref={box} {...fallbackProps} style={[styles.box, style]}>
      {failed || (isDisconnected && !source) ? (
        <Icon name="image" size={22} color={faint} />
      ) : isExternal ? (
        <ExternalPicture
          uri={source.uri}
          style={StyleSheet.absoluteFill}
          resizeMode={resizeMode}
          onSize={(width, height) => onSize?.(width, height)}
          onError={() => setBrokenUri(source.uri)}
        />
      ) : source ? (
        <LocalImage
          uri={source.uri}
          style={StyleSheet.absoluteFill}
          contentFit={resizeMode}
          label={label}
          onError={() => setBrokenUri(source.uri)}
          onLoad={({ source: { width, height } }) => {
            if (width && height) onSize?.(width, height)
          }}
        />
      ) : (
        isNear && <ActivityIndicator color={variant === 'viewer' ? 'rgba(255, 255, 255, 0.72)' : muted} />
      )}
    </View>
  )
}

function ViewerErrorNotice({ style, onRetry }: { style: StyleProp<ViewStyle>; onRetry: () => void }) {
  const t = useT()
  return (
    <View style={[styles.box, styles.failed, style]}>
      <Icon name="image" size={32} color="rgba(255, 255, 255, 0.56)" />
      <AppText variant="secondary" style={styles.errorText}>
        {t("Couldn't load this image")}
      </AppText>
      <Pressable
        role="button"
        aria-label={t('Retry')}
        onPress={onRetry}
        style={({ pressed }) => [styles.retry, pressed && styles.pressed]}
      >
        <AppText variant="uiMedium" tone="onColor">
          {t('Retry')}
        </AppText>
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  box: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  failed: { gap: space.md, paddingHorizontal: space.xl },
  errorText: { color: 'rgba(255, 255, 255, 0.72)', textAlign: 'center' },
  retry: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(255, 255, 255, 0.16)',
  },
  pressed: { opacity: 0.7 },
})
