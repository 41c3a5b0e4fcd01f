// A picture that stands on its own between paragraphs.
import { use, useState } from 'react'
import { Pressable, StyleSheet } from 'react-native'
import { OutsidePicture } from '@/platform/outsidePicture'
import { PICTURE_BUTTON } from '@/ui/pictureButton'
import { Text } from '@/ui/text/Text'
import { MAX_FONT_SCALE, RADIUS_CURVE, radii, themedStyles, typography } from '@/ui/theme/theme'
import { MarkdownComputerOrigin, MarkdownFileScope, MarkdownMediaImage } from '../contexts'
import { OutsideCard } from './OutsideCard'
import { PictureLink } from './PictureLink'
import { usePictureOpener } from './usePictureOpener'

const FIRST_ASPECT = 16 / 9

export function Picture({ src, alt }: { src: string; alt: string }) {
  // Another source is another picture, with a shape and a failure of its own.
  return <LoadedPicture key={src} src={src} alt={alt} />
}

function LoadedPicture({ src, alt }: { src: string; alt: string }) {
  const styles = useStyles()
  const MediaImage = use(MarkdownMediaImage)
  const scope = use(MarkdownFileScope)
  const origin = use(MarkdownComputerOrigin)
  const { source, name, open } = usePictureOpener(src, alt)
  const [wanted, setWanted] = useState(false)
  const [aspect, setAspect] = useState(FIRST_ASPECT)
  const [failed, setFailed] = useState(false)
  const style = [styles.picture, { aspectRatio: aspect }]
  const onSize = (width: number, height: number) => {
    if (width > 0 && height > 0) setAspect(Math.min(Math.max(width / height, 0.4), 4))
  }

  const isOwn = source.from === 'web' && origin !== null && source.uri.startsWith(`${origin}/`)
  const ref = isOwn
    ? { mediaAssetPath: source.uri.slice(origin.length) }
    : source.from === 'computer'
      ? source.ref
      : null
  // A file by its name belongs to a project; without one the computer can't find it.
  if (ref && MediaImage && (source.from !== 'computer' || source.path === undefined || scope)) {
    return (
      <Pressable {...PICTURE_BUTTON} aria-label={name} onPress={open}>
        <MediaImage mediaRef={ref} label={name} style={style} resizeMode="cover" onSize={onSize} />
      </Pressable>
    )
  }
  // Its address may carry what the agent has read: its host hears nothing before the user says so.
  if (source.from === 'web' && !wanted) {
    return <OutsideCard uri={source.uri} name={name} onLoad={() => setWanted(true)} />
  }
  if (source.from === 'web' && !failed) {
    return (
      <Pressable {...PICTURE_BUTTON} aria-label={name} onPress={open}>
        <OutsidePicture uri={source.uri} style={style} onSize={onSize} onError={() => setFailed(true)} />
      </Pressable>
    )
  }
  return (
    <Text style={typography.reply} maxFontSizeMultiplier={MAX_FONT_SCALE}>
      <PictureLink src={src} alt={alt} />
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
    // A light screenshot would have no edge on a light page.
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
  },
}))
