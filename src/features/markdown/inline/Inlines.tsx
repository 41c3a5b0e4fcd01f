// Draws the pieces of a paragraph, heading or cell inside one flowing text.
import { Fragment, type ReactNode, use } from 'react'

import { inPortions } from '@/ui/text/portions'
import { Text } from '@/ui/text/Text'
import { MarkdownMuted, type WordFade } from '../contexts'
import { MathInText } from '../lazyViews'
import { formatDisplayPath } from '../links/inlineFile'
import { PictureLink } from '../pictures/PictureLink'
import { HighlightedText, SearchHighlightContext } from '../search/searchHighlight'
import { useInlineStyles } from '../styles'
import type { MarkdownInline } from '../text/tree'
import { FadingText } from './FadingText'
import { InlineCode } from './InlineCode'
import { MarkdownLink } from './MarkdownLink'

const MUTED_TONE = 0.65

interface InlinesProps {
  nodes: readonly MarkdownInline[]
  /** What they are a part of; default: nothing more. */
  paragraph?: readonly MarkdownInline[]
  fade?: WordFade | null
  insideLink?: boolean
}

export function Inlines({ nodes, paragraph = nodes, fade = null, insideLink = false }: InlinesProps) {
  const styles = useInlineStyles()
  const tone = use(MarkdownMuted) ? MUTED_TONE : 1
  const searching = Boolean(use(SearchHighlightContext)?.query.trim())

  const draw = (node: MarkdownInline): ReactNode => {
    switch (node.type) {
      case 'text':
        if (fade && node.word !== undefined) {
          return <FadingText text={node.text} word={node.word} fade={fade} tone={tone} />
        }
        return searching ? <HighlightedText text={node.text} /> : inPortions(formatDisplayPath(node.text))
      case 'code':
        return insideLink ? (
          <Text style={styles.code}>{formatDisplayPath(node.text)}</Text>
        ) : (
          <InlineCode text={node.text} />
        )
      case 'strong':
      case 'em':
      case 'strike':
        return (
          <Text style={styles[node.type]}>
            <Inlines nodes={node.children} paragraph={paragraph} fade={fade} insideLink={insideLink} />
          </Text>
        )
      case 'link':
        return (
          <MarkdownLink href={node.href} nodes={node.children} paragraph={paragraph}>
            <Inlines nodes={node.children} fade={fade} insideLink />
          </MarkdownLink>
        )
      case 'math': {
        const written = <Text style={styles.tintedCode}>{node.tex}</Text>
        return <MathInText tex={node.tex} muted={tone < 1} fallback={written} whileLoading={written} />
      }
      case 'image':
        return <PictureLink src={node.src} alt={node.alt} />
    }
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: a piece has no other name than its place
  return nodes.map((node, i) => <Fragment key={i}>{draw(node)}</Fragment>)
}
