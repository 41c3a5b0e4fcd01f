// A diagram in a reply, in the colors of the app and as wide as the chat. Pressing it opens a full-screen view with
// zoom.
import { type ComponentRef, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { type LayoutChangeEvent, Pressable, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useLanguage } from '@/i18n'
import { DIAGRAM_WORDS, phoneWord } from '@/i18n/localizedLabels'
import Animated, { FadeIn } from '@/platform/motion'
import { MAX_ZOOM, PinchPage } from '@/ui/gestures/PinchPage'
import { Icon } from '@/ui/icons/Icon'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import {
  motion,
  type Palette,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { useCurrentPhoneTimeText } from '@/ui/time/useComputerTime'
import { useDeferredWork } from '../useDeferredWork'
import { DiagramPicture, type DiagramPictureProps } from './DiagramPicture'
import { parseSvg, type SvgNode } from './parseSvg'
import {
  cachedVurezadDiagram,
  maxDiagramRenderScale,
  type RenderedDiagram,
  renderVurezad,
} from './renderVurezadDiagram'
import { themeVurezadSvg } from './themeVurezadDiagram'

interface VurezadBlockProps {
  source: string
  /** Shown until the diagram is rendered, and if it can't be rendered. */
  fallback: ReactNode
}

export function VurezadBlock({ source, fallback }: VurezadBlockProps) {
  const colors = useColors()
  // Renders again every minute, because a Gantt chart can show the current time.
  const time = useCurrentPhoneTimeText()
  const viewRef = useRef<ComponentRef<typeof View>>(null)
  const diagram = useDeferredWork(
    source,
    cachedVurezadDiagram(source, time),
    () => renderVurezad(source),
    viewRef,
  )
  const drawing = diagram ? themedDrawing(diagram, colors) : null
  if (diagram && drawing) return <DiagramCard diagram={diagram} drawing={drawing} />
  return <View ref={viewRef}>{fallback}</View>
}

const themedDrawings = new WeakMap<RenderedDiagram, { colors: Palette; drawing: SvgNode | null }>()

/** Returns the diagram in the app's colors. The result is cached, because scrolling mounts the diagram again. */
function themedDrawing(diagram: RenderedDiagram, colors: Palette): SvgNode | null {
  const cached = themedDrawings.get(diagram)
  if (cached?.colors === colors) return cached.drawing
  const drawing = parseSvg(themeVurezadSvg(diagram.svg, colors))
  themedDrawings.set(diagram, { colors, drawing })
  return drawing
}

const HINT_HEIGHT = 28

function DiagramCard({ diagram, drawing }: { diagram: RenderedDiagram; drawing: SvgNode }) {
  const language = useLanguage()
  const styles = useStyles()
  const { inkHint } = useColors()
  const [blockWidth, setBlockWidth] = useState(0)
  const [isOpen, setOpen] = useState(false)
  // Measure the card before the first paint. `onLayout` is called one frame later, and the rows above would visibly
  // jump.
  const card = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => setBlockWidth(Math.floor(card.current?.getBoundingClientRect().width ?? 0)), [])
  const width = Math.min(diagram.width, Math.max(0, blockWidth - 2 * space.md))
  const height = (diagram.height * width) / diagram.width
  const label = phoneWord(DIAGRAM_WORDS.expand, language)
  return (
    <View
      ref={card}
      testID="markdown-diagram"
      style={styles.card}
      onLayout={({ nativeEvent }) => setBlockWidth(Math.floor(nativeEvent.layout.width))}
    >
      {width > 0 && (
        <Pressable
          {...IMAGE_BUTTON_ROLE}
          aria-label={label}
          onPress={() => setOpen(true)}
          style={({ pressed }) => [styles.picture, pressed && styles.pressed]}
        >
          <DiagramPicture testID="markdown-diagram-svg" drawing={drawing} width={width} height={height} />
          <View testID="markdown-diagram-expand-hint" style={styles.hint}>
            <Icon name="preview" size={14} color={inkHint} />
          </View>
        </Pressable>
      )}
      {isOpen && <FullDiagram {...{ diagram, drawing, label }} onClose={() => setOpen(false)} />}
    </View>
  )
}

interface FullDiagramProps {
  diagram: RenderedDiagram
  drawing: SvgNode
  label: string
  onClose: () => void
}

function FullDiagram({ diagram, drawing, label, onClose }: FullDiagramProps) {
  const styles = useStyles()
  const { top } = useSafeAreaInsets()
  const [stage, setStage] = useState({ width: 0, height: 0 })
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setStage({ width: layout.width, height: layout.height })
  const scale = Math.min(
    stage.width / diagram.width,
    (stage.height - sizes.icon - 2 * space.md) / diagram.height,
  )
  const size = { width: diagram.width * scale, height: diagram.height * scale }
  // Let the user zoom in at least to the diagram's original size. For a wide diagram, the usual maximum may not be
  // enough.
  const maxZoom = Math.max(MAX_ZOOM, 1 / scale)
  return (
    <ModalWindow label={label} onRequestClose={onClose}>
      <Animated.View entering={FadeIn.duration(motion.appear)} style={[styles.full, { paddingTop: top }]}>
        <View style={styles.bar}>
          <BackOrCloseButton onPress={onClose} />
        </View>
        <View style={styles.stage} onLayout={measure}>
          {scale > 0 && (
            <PinchPage {...stage} content={size} maxZoom={maxZoom} panWithOneFinger>
              <View style={styles.centered}>
                <HighResolutionDiagram drawing={drawing} maxZoom={maxZoom} {...size} />
              </View>
            </PinchPage>
          )}
        </View>
      </Animated.View>
    </ModalWindow>
  )
}

interface HighResolutionDiagramProps extends Omit<DiagramPictureProps, 'testID'> {
  maxZoom: number
}

/**
 * Phones zoom by enlarging the painted bitmap. The diagram is painted larger than it is shown, so that it stays sharp.
 */
function HighResolutionDiagram({ drawing, width, height, maxZoom }: HighResolutionDiagramProps) {
  const renderScale = maxDiagramRenderScale(width, height, maxZoom)
  return (
    <View style={[styles.fine, { width, height }]}>
      <View style={{ transform: [{ scale: 1 / renderScale }] }}>
        <DiagramPicture
          testID="markdown-diagram-full"
          drawing={drawing}
          width={width * renderScale}
          height={height * renderScale}
        />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({ fine: { alignItems: 'center', justifyContent: 'center' } })

const useStyles = themedStyles(colors => ({
  card: {
    width: '100%',
    padding: space.md,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    // Must match the diagram's background color, because the diagram hides parts of its lines by painting over them in
    // that color.
    backgroundColor: colors.paper,
  },
  picture: { width: '100%', alignItems: 'center', paddingTop: HINT_HEIGHT },
  pressed: { opacity: 0.72 },
  hint: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.fillSecondary,
    pointerEvents: 'none',
  },
  full: { flex: 1, backgroundColor: colors.paper },
  bar: { flexDirection: 'row', justifyContent: 'flex-end', padding: space.md },
  centered: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  stage: { flex: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
}))
