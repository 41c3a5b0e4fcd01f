// A picture that lies on the computer, or at an address that the caller knows.
import { useEffect, useRef, useState } from 'react'
import { ActivityIndicator, Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { useConnected } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { useT } from '@/i18n'
import { type DrawnPlace, whenNearSight } from '@/platform/nearSight'
import { OutsidePicture } from '@/platform/outsidePicture'
import type { MediaRef } from '@/tarn/files/mediaRef'
import type { UriSource } from '@/tarn/media/computerAddresses'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { LocalImage } from './LocalImage'
import { useMediaSource, useResolvedUriSource } from './useMediaSource'

export interface RemoteImageProps {
  mediaRef?: MediaRef
  /** Shown in place of `mediaRef`. */
  directSource?: UriSource
  label?: string
  style?: StyleProp<ViewStyle>
  /** Default "cover". */
  resizeMode?: 'cover' | 'contain'
  /** Default "card". The viewer is dark in every theme, and lets the user try again. */
  variant?: 'card' | 'viewer'
  /** The picture's own size in pixels, each time it was loaded. */
  onSize?: (width: number, height: number) => void
}

export function RemoteImage(props: RemoteImageProps) {
  const { mediaRef, directSource, label, style, resizeMode = 'cover', variant = 'card', onSize } = props
  const { muted, faint } = useColors()
  const [reload, setReload] = useState(0)
  const [broken, setBroken] = useState('')
  const box = useRef<DrawnPlace>(null)
  // A reply may hold hundreds: the computer is asked for those that the reader comes to.
  const [isNear, setNear] = useState(variant === 'viewer')
  useEffect(() => {
    if (!isNear && box.current) return whenNearSight(box.current, () => setNear(true))
  }, [isNear])
  const direct = useResolvedUriSource(directSource ?? null, reload, isNear)
  const own = useMediaSource((!directSource && mediaRef) || null, reload, true, isNear)
  const { source, error } = directSource ? direct : own
  const isBroken = source !== null && source.uri === broken
  const failed = error !== null || isBroken
  const retry = () => {
    setBroken('')
    setReload(reload + 1)
  }
  useWhenBack(isBroken, retry)
  const isAway = !useConnected()

  if (failed && variant === 'viewer') return <FailedInViewer style={style} onRetry={retry} />
  // What is no copy lies on another host, and this page may not load it.
  const isOutside = source !== null && /^https?:/i.test(source.uri)
  const standsIn = (failed || !source || isOutside) && { role: 'img' as const, 'aria-label': label }
  return (
    <View ref={box} {...standsIn} style={[styles.box, style]}>
      {failed || (isAway && !source) ? (
        <Icon name="image" size={22} color={faint} />
      ) : isOutside ? (
        <OutsidePicture
          uri={source.uri}
          style={StyleSheet.absoluteFill}
          resizeMode={resizeMode}
          onSize={(width, height) => onSize?.(width, height)}
          onError={() => setBroken(source.uri)}
        />
      ) : source ? (
        <LocalImage
          uri={source.uri}
          style={StyleSheet.absoluteFill}
          contentFit={resizeMode}
          label={label}
          onError={() => setBroken(source.uri)}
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

function FailedInViewer({ style, onRetry }: { style: StyleProp<ViewStyle>; onRetry: () => void }) {
  const t = useT()
  return (
    <View style={[styles.box, styles.failed, style]}>
      <Icon name="image" size={32} color="rgba(255, 255, 255, 0.56)" />
      <AppText variant="secondary" style={styles.sorry}>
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
  sorry: { color: 'rgba(255, 255, 255, 0.72)', textAlign: 'center' },
  retry: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(255, 255, 255, 0.16)',
  },
  pressed: { opacity: 0.7 },
})
