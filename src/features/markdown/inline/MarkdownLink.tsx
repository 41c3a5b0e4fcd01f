// A link, drawn and pressed by what it leads to.
import { type ReactNode, use } from 'react'

import { useT } from '@/i18n'
import { setApart } from '@/ui/text/setApart'
import { Text } from '@/ui/text/Text'
import { useFileOpener, useLocalPreviewOpener } from '../contexts'
import { parseMarkdownLinkTarget } from '../links/linkTarget'
import { linkWords } from '../links/linkWords'
import { followLink, openLink } from '../links/openLink'
import { realLink } from '../links/realLink'
import { useInlineStyles } from '../styles'
import { inlinePlainText } from '../text/plainText'
import type { MarkdownInline } from '../text/tree'
import { TranscriptThreadChip } from '../threads/TranscriptThreadChip'
import { VisualSheetOpener } from '../visuals/VisualSheet'

interface MarkdownLinkProps {
  href: string
  nodes: readonly MarkdownInline[]
  paragraph: readonly MarkdownInline[]
  /** The nodes as they are drawn. */
  children: ReactNode
}

export function MarkdownLink({ href, nodes, paragraph, children }: MarkdownLinkProps) {
  const t = useT()
  const styles = useInlineStyles()
  const openFile = useFileOpener()
  const openPreview = useLocalPreviewOpener()
  const openVisual = use(VisualSheetOpener)
  const target = parseMarkdownLinkTarget(href)
  const follow = (address: string, open: () => unknown) =>
    void followLink(linkWords(paragraph, nodes), address, open)
  switch (target.kind) {
    case 'ignore':
      return children
    case 'thread':
      return (
        <TranscriptThreadChip inline threadId={target.threadId} label={inlinePlainText(nodes) || undefined} />
      )
    case 'visual': {
      const title = inlinePlainText(nodes) || t('A chart or page')
      return (
        <Text
          role="link"
          style={styles.link}
          onPress={() => follow(href, () => openVisual?.({ visualId: target.visualId, title }))}
        >
          {children}
        </Text>
      )
    }
    case 'localhost':
      return (
        <Text
          role="link"
          accessibilityHint={t('Local preview')}
          style={styles.preview}
          onPress={() => follow(target.url, () => openPreview?.(target.url))}
        >
          {setApart(children)}
        </Text>
      )
    case 'file':
      return (
        <Text
          role="link"
          style={[styles.file, openFile ? styles.openFile : styles.link]}
          onPress={() => follow(target.path, () => openFile?.(target.path, target.line))}
        >
          {children}
        </Text>
      )
    case 'external':
    case 'system':
      return (
        <Text
          {...realLink(target.url, () => follow(target.url, () => openLink(target.url)))}
          style={styles.link}
        >
          {children}
        </Text>
      )
  }
}
