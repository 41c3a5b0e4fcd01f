// A picture that is displayed on its own between paragraphs.
import { use, useState } from 'react'
import { Pressable, StyleSheet } from 'react-native'
import { ExternalPicture } from '@/platform/externalPicture'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { Text } from '@/ui/text/Text'
import { MAX_FONT_SCALE, RADIUS_CURVE, radii, themedStyles, typography } from '@/ui/theme/theme'
import { ComputerWebOriginContext, MarkdownFileScope, MarkdownMediaImage } from '../markdownContexts'
import { ExternalPictureCard } from './ExternalPictureCard'
import { PictureNameLink } from './PictureNameLink'
import { useOpenablePicture } from './useOpenablePicture'

const INITIAL_ASPECT_RATIO = 16 / 9

/**
 * Sources of the pictures from other hosts that the user has loaded. Stored here, because a long chat removes rows that
 * are far away from the screen, and renders them again later.
 */
const requestedSources = new Set<string>()

export function Picture({ src, alt }: { src: string; alt: string }) {
  // The key resets the aspect ratio and the error state when the source changes.
  return <PictureContent key={src} src={src} alt={alt} />
}

function PictureContent({ src, alt }: { src: string; alt: string }) {
  const styles = useStyles()
  const MediaImage = use(MarkdownMediaImage)
  const scope = use(MarkdownFileScope)
  const origin = use(ComputerWebOriginContext)
  const { source, name, open } = useOpenablePicture(src, alt)
  const [isRequested, setRequested] = useState(() => requestedSources.has(src))
  const [aspect, setAspect] = useState(INITIAL_ASPECT_RATIO)
  const [failed, setFailed] = useState(false)
  const style = [styles.picture, { aspectRatio: aspect }]
  const onSize = (width: number, height: number) => {
    if (width > 0 && height > 0) setAspect(Math.min(Math.max(width / height, 0.4), 4))
  }

  const isFromComputer = source.from === 'web' && origin !== null && source.uri.startsWith(`${origin}/`)
  const ref = isFromComputer
    ? { mediaAssetPath: source.uri.slice(origin.length) }
    : source.from === 'computer'
      ? source.ref
      : null
  // The computer can find a file by its path only if the project is known.
  if (ref && MediaImage && (source.from !== 'computer' || source.path === undefined || scope)) {
    return (
      <Pressable {...IMAGE_BUTTON_ROLE} aria-label={name} onPress={open}>
        <MediaImage mediaRef={ref} label={name} style={style} resizeMode="cover" onSize={onSize} />
      </Pressable>
    )
  }
  // The address may contain data that the agent has read. Don't send a request to its host unless the user agrees.
  if (source.from === 'web' && !isRequested) {
    const load = () => {
      requestedSources.add(src)
      setRequested(true)
    }
    return <ExternalPictureCard uri={source.uri} name={name} onLoad={load} />
  }
  if (source.from === 'web' && !failed) {
    return (
      <Pressable {...IMAGE_BUTTON_ROLE} aria-label={name} onPress={open}>
        <ExternalPicture uri={source.uri} style={style} onSize={onSize} onError={() => setFailed(true)} />
      </Pressable>
    )
  }
  return (
    <Text style={typography.reply} maxFontSizeMultiplier={MAX_FONT_SCALE}>
      <PictureNameLink src={src} alt={alt} />
    </Text>
  )
}

const useStyles = themedStyles(colors => ({
  picture: {
    width: '100%',
    maxHeight: 360,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
    // Without a border, the edge of a light screenshot would be invisible on a light page.
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
  },
}))
