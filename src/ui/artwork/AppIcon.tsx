// The square icon of a listing on the apps screens.
import { Image } from 'expo-image'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { BrandGlyphIcon, Icon } from '../icons/Icon'
import { AppText } from '../text/AppText'
import { RADIUS_CURVE, themedStyles, useColors, weights } from '../theme/theme'
import { readableBrandColor, resolveBrandArtwork } from './brandLogos'
import { type IconImageSource, useIconSource } from './renderableIconSource'
import { TarnMark } from './TarnMark'

/** The fields of a listing that the icon depends on. */
export interface AppListingForIcon {
  id: string
  name: string
  kind: 'app' | 'connector' | 'service' | 'plugin' | 'skill'
  /** The kind "official" stands for Tarn's guide and developer plugins, which have Tarn's logo. */
  ref: { kind: string }
  icon?: { url?: string | null }
  /** Only set for plugins. "official" plugins come from any official marketplace, not only from Tarn. */
  origin?: 'official' | 'workspace' | 'personal'
}

interface AppIconProps {
  item: AppListingForIcon
  /** Default 44. */
  size?: number
}

const KIND_ICONS = { skill: 'sparkle', plugin: 'puzzle', connector: 'plug' } as const

export function AppIcon({ item, size = 44 }: AppIconProps) {
  const styles = useStyles()
  const { ink } = useColors()
  const isTarnPlugin = item.ref.kind === 'official'
  // An agent may have written a workspace or personal plugin and given it the name of a brand, so it never gets brand
  // artwork.
  const artwork =
    isTarnPlugin || isUnofficialPlugin(item)
      ? undefined
      : resolveBrandArtwork([item.name, item.id, item.id.split(/[:/]/).at(-1)])
  if (!isTarnPlugin && !artwork) return <RemoteIconTile item={item} size={size} />
  return (
    <View style={[styles.tile, tileSize(size), styles.picture]}>
      {artwork ? (
        <BrandGlyphIcon
          {...artwork}
          size={Math.round(size * 0.56)}
          color={readableBrandColor(artwork.color) ?? ink}
        />
      ) : (
        <TarnMark size={Math.round(size * 0.6)} />
      )}
    </View>
  )
}

/** Whether the plugin comes from outside an official marketplace. An agent may have created it. */
export const isUnofficialPlugin = ({ origin }: Pick<AppListingForIcon, 'origin'>) =>
  origin === 'workspace' || origin === 'personal'

const tileSize = (size: number) => ({ width: size, height: size, borderRadius: size * 0.27 })

function RemoteIconTile({ item, size }: { item: AppListingForIcon; size: number }) {
  const styles = useStyles()
  // Don't load the icon of an unofficial plugin. The host of the icon would learn who looks at the list.
  const url = isUnofficialPlugin(item) ? undefined : item.icon?.url?.trim()
  const source = useIconSource(url ? { uri: url } : undefined)
  const [loadedUri, setLoadedUri] = useState<string>()
  const [failedUri, setFailedUri] = useState<string>()
  const usableSource = source && source.uri !== failedUri ? source : undefined
  const ready = usableSource !== undefined && usableSource.uri === loadedUri
  return (
    <View style={[styles.tile, tileSize(size), ready && styles.picture]}>
      {!ready && <Placeholder item={item} size={size} />}
      {usableSource && (
        <RemoteImage
          source={usableSource}
          side={Math.round(size * 0.68)}
          visible={ready}
          onLoaded={() => setLoadedUri(usableSource.uri)}
          onFailed={() => setFailedUri(usableSource.uri)}
        />
      )}
    </View>
  )
}

interface RemoteImageProps {
  source: IconImageSource
  side: number
  visible: boolean
  onLoaded: () => void
  onFailed: () => void
}

function RemoteImage({ source, side, visible, onLoaded, onFailed }: RemoteImageProps) {
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, { alignItems: 'center', justifyContent: 'center' }]}>
      <Image
        source={source}
        contentFit="contain"
        accessibilityIgnoresInvertColors
        style={{ width: side, height: side, borderRadius: side * 0.18, opacity: visible ? 1 : 0 }}
        onLoad={({ source: { width, height } }) => (width && height ? onLoaded() : onFailed())}
        onError={onFailed}
      />
    </View>
  )
}

function Placeholder({ item: { kind, name }, size }: { item: AppListingForIcon; size: number }) {
  const { inkSecondary } = useColors()
  if (kind === 'app' || kind === 'service') {
    const [initial = ''] = name.trim()
    return (
      <AppText
        tone="inkSecondary"
        allowFontScaling={false}
        style={{ fontSize: size * 0.42, lineHeight: size * 0.6, fontWeight: weights.medium }}
      >
        {initial.toUpperCase()}
      </AppText>
    )
  }
  return <Icon name={KIND_ICONS[kind]} size={Math.round(size * 0.45)} color={inkSecondary} />
}

const useStyles = themedStyles(colors => ({
  tile: {
    ...RADIUS_CURVE,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: colors.fillSecondary,
  },
  picture: {
    backgroundColor: colors.panel,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
  },
}))
