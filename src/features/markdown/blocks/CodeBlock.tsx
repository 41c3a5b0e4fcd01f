// A code block with its language, syntax colors and a copy button.
import { type ComponentRef, use, useRef } from 'react'
import { Pressable, View } from 'react-native'
import { characterCountLabelIfClipped } from '@/features/code/characterCountLabelIfClipped'
import { codeFenceHeader } from '@/features/code/codeFence'
import { useT } from '@/i18n'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { Text } from '@/ui/text/Text'
import { unselectableStyle } from '@/ui/text/unselectableStyle'
import {
  MAX_FONT_SCALE,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  typography,
  useColors,
} from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'
import { MarkdownSelectable } from '../markdownContexts'
import { HighlightedCode } from '../search/HighlightedCode'
import { useSyntaxHighlighting } from './syntaxHighlighting'
import { WideContentScroll } from './WideContentScroll'

/**
 * Draws a fenced code block as a card with a header, a copy button and horizontally scrolling
 * text. The raw text goes to the highlighting hook, and its result is passed with the same text to
 * HighlightedCode. The copy button floats above the card's top right corner, so the header and the
 * code both reserve space for it on the right. While the text is still being written, the header
 * leaves out the length hint.
 */
interface CodeBlockProps {
  text: string
  /** The language as written after the opening fence; may be empty. */
  language: string
  /** Set while the text is still growing. It is highlighted only once it is complete. */
  deferHighlight?: boolean
  /**
   * Whether the last lines are still being written. Without `deferHighlight`, as in a list, the code is highlighted
   * while it grows.
   */
  streaming?: boolean
}

export function CodeBlock({ text, language, deferHighlight = false, streaming = false }: CodeBlockProps) {
  const styles = useStyles()
  const selectable = use(MarkdownSelectable)
  const viewRef = useRef<ComponentRef<typeof View>>(null)
  // The hook also receives a ref to the whole card, so the ref must stay attached to the outer
  // view.
  const coloredLines = useSyntaxHighlighting({ text, language, defer: deferHighlight, streaming, viewRef })
  const { label, fileName } = codeFenceHeader(language)
  // The copy button comes first in the card but is positioned absolutely, so it takes no space in
  // the layout. The header is unselectable, which keeps the language label out of a text selection
  // that spans the block.
  return (
    <View ref={viewRef} testID="markdown-code-block" style={styles.card}>
      <CopyButton text={text} />
      <View style={[styles.header, unselectableStyle()]}>
        <FileTypeIcon name={fileName} isDir={false} size={12} />
        <AppText variant="caption" tone="inkHint" numberOfLines={1} style={{ flexShrink: 1 }}>
          {label}
        </AppText>
        {!streaming && <LengthHint text={text} />}
      </View>
      <WideContentScroll contentContainerStyle={styles.scrolled}>
        <Text selectable={selectable} maxFontSizeMultiplier={MAX_FONT_SCALE} style={styles.code}>
          <HighlightedCode text={text} lines={coloredLines} />
        </Text>
      </WideContentScroll>
    </View>
  )
}

function LengthHint({ text }: { text: string }) {
  // An empty string means that there is nothing to tell. The component then returns false, which
  // React renders as nothing.
  const hint = characterCountLabelIfClipped(text)
  return (
    hint !== '' && (
      <AppText variant="caption" tone="inkHint" numberOfLines={1}>
        {`· ${hint}`}
      </AppText>
    )
  )
}

const COPIED_MS = 2000

/**
 * Copies the text exactly as passed to CodeBlock, without the header label. Icon and accessibility
 * label both follow `isCopied`, so they change together.
 */
function CopyButton({ text }: { text: string }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  return (
    <Pressable
      role="button"
      aria-label={t(isCopied ? 'Copied' : 'Copy code')}
      hitSlop={space.sm}
      onPress={copy}
      style={({ pressed }) => [styles.copy, pressed && styles.pressed]}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={sizes.iconSm} color={inkSecondary} />
    </Pressable>
  )
}

/**
 * Right padding shared by the header and the scrolled code. It is wider than the gap at the
 * button's right, so a long label or the end of a fully scrolled line doesn't end up beneath the
 * button.
 */
const COPY_BUTTON_SPACE = sizes.touch + space.xs

const useStyles = themedStyles(colors => ({
  card: {
    borderRadius: radii.row,
    ...RADIUS_CURVE,
    borderWidth: 1,
    borderColor: colors.hairline,
    overflow: 'hidden',
  },
  copy: {
    position: 'absolute',
    top: space.xs,
    right: space.xs,
    zIndex: 1,
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.control,
  },
  pressed: { backgroundColor: colors.fillHover },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingLeft: space.lg,
    paddingTop: space.sm,
    paddingRight: COPY_BUTTON_SPACE,
    // Keeps the code below the copy button, which would otherwise cover the first line.
    minHeight: 32,
  },
  scrolled: {
    paddingLeft: space.lg,
    paddingTop: space.xs,
    paddingBottom: space.md,
    paddingRight: COPY_BUTTON_SPACE,
  },
  code: { ...typography.code, fontFamily: MONO_FONT, color: colors.ink },
}))
