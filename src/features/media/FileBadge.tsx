// A colored square that shows the type of a file.
import { memo } from 'react'
import { View } from 'react-native'
import { Path, Svg } from '@/platform/svg'
import { type FileKind, type FileKindBadge, kindBadge } from '@/tarn/files/fileKind'
import { Text } from '@/ui/text/Text'
import { centeredSquareStyle, RADIUS_CURVE } from '@/ui/theme/theme'

/**
 * Draws a white letter text or a white glyph on a rounded square, in the color that kindBadge
 * gives for the kind of file. A badge has either letters or a glyph, and the component tells them
 * apart by the presence of 'letter'. The glyph names are taken from the badge type, so a glyph
 * that is added there without a path here fails the type check.
 */
type GlyphName = Extract<FileKindBadge, { glyph: string }>['glyph']

/**
 * Must stay a closed shape that surrounds whatever is appended to it: the even-odd fill turns the
 * three bars of the zip glyph into holes.
 */
const PAGE_OUTLINE = 'M7 4h10a1 1 0 0 1 1 1v14a1 1 0 0 1-1 1H7a1 1 0 0 1-1-1V5a1 1 0 0 1 1-1Z'

/** SVG paths for a view box of 24 × 24. A shape inside another shape is cut out. */
export const FILE_BADGE_GLYPHS: Readonly<Record<GlyphName, string>> = {
  note: 'M7.5 6.6 16.5 4V13.5A2.5 2.5 0 1 1 15 11.2V7.45L9 9.2V17.5A2.5 2.5 0 1 1 7.5 15.2Z',
  play: 'M9 6.6a.6.6 0 0 1 .92-.5l8.4 5.4a.6.6 0 0 1 0 1l-8.4 5.4a.6.6 0 0 1-.92-.5Z',
  lines: 'M6 7h12v1.8H6ZM6 11.1h12v1.8H6ZM6 15.2h8v1.8H6Z',
  image:
    'M6.5 5h11A1.5 1.5 0 0 1 19 6.5v11a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 5 17.5v-11A1.5 1.5 0 0 1 6.5 5ZM6.75 8.5a1.75 1.75 0 1 0 3.5 0a1.75 1.75 0 1 0-3.5 0ZM6.5 17.2 9.9 13l2 2.2 2.9-4 2.9 6Z',
  zip: `${PAGE_OUTLINE}M11 5.5h2v1.6h-2ZM11 8.7h2v1.6h-2ZM11 11.9h2v3.6h-2Z`,
  file: 'M6 4h7.5L18 8.5V20H6ZM13 5.2V9h3.8Z',
  code: 'M9.2 8.2 5.4 12l3.8 3.8 1.2-1.2L7.8 12l2.6-2.6ZM14.8 8.2 18.6 12l-3.8 3.8-1.2-1.2 2.6-2.6-2.6-2.6Z',
}

interface FileBadgeProps {
  kind: FileKind
  /** Default 40. */
  size?: number
}

/**
 * All measures follow from the size. At 40, the corner radius is 10.4, the glyph is 24.8 wide, a
 * single letter has font size 20 and a longer text 12. Font scaling is off because enlarged
 * letters would outgrow the fixed square.
 */
export const FileBadge = memo(function FileBadge({ kind, size = 40 }: FileBadgeProps) {
  const badge = kindBadge(kind)
  return (
    <View
      aria-hidden
      style={{
        ...centeredSquareStyle(size),
        borderRadius: 0.26 * size,
        ...RADIUS_CURVE,
        backgroundColor: badge.color,
      }}
    >
      {'letter' in badge ? (
        <Text
          allowFontScaling={false}
          style={{
            color: '#ffffff',
            fontWeight: '800',
            fontSize: (badge.letter.length === 1 ? 0.5 : 0.3) * size,
            letterSpacing: badge.letter.length === 1 ? 0 : 0.2,
          }}
        >
          {badge.letter}
        </Text>
      ) : (
        <Svg width={0.62 * size} height={0.62 * size} viewBox="0 0 24 24">
          <Path d={FILE_BADGE_GLYPHS[badge.glyph]} fill="#ffffff" fillRule="evenodd" />
        </Svg>
      )}
    </View>
  )
})
