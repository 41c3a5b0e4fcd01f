// Shows the headings, paragraphs, lists and tables of a Word document.
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { DocBlock } from '@/tarn/files/docPreview'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles } from '@/ui/theme/theme'
import {
  DocumentBulletPoint,
  type DocumentPadding,
  DocumentPreviewPage,
  EmptyDocumentNotice,
} from './DocumentPreviewPage'

interface WordPreviewProps extends DocumentPadding {
  title?: string
  /**
   * In reading order. Blocks are keyed by their position, so a block shouldn't hold state that
   * must follow it when the order changes.
   */
  blocks: readonly DocBlock[]
}

/**
 * The title is independent of the blocks: a document with a title and no blocks shows both the
 * title and the notice that it is empty.
 */
export function WordPreview({ title, blocks, ...insets }: WordPreviewProps) {
  const t = useT()
  return (
    <DocumentPreviewPage {...insets}>
      {title && (
        <AppText selectable role="heading" variant="title">
          {title}
        </AppText>
      )}
      {blocks.length === 0 && <EmptyDocumentNotice>{t('This document is empty.')}</EmptyDocumentNotice>}
      <LazyRows>
        {blocks.map((block, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no ids
          <Block key={index} block={block} />
        ))}
      </LazyRows>
    </DocumentPreviewPage>
  )
}

function Block({ block }: { block: DocBlock }) {
  const { type, level, rows } = block
  // A table without `rows` goes on to the text handling below and appears as a paragraph if it has
  // any text.
  if (type === 'table' && rows) return <WordTable rows={rows} />
  // `text` wins over `items` whenever it is present, even as an empty string. Otherwise the items
  // become lines of one text: ['a', 'b'] turns into a single block with “a” above “b”, and a list
  // gets one bullet for all of them.
  const text = block.text ?? block.items?.join('\n') ?? ''
  // Returning here keeps an empty block from showing a lone bullet or a blank line.
  if (!text) return null
  if (type === 'bullet' || type === 'list-item')
    return <DocumentBulletPoint level={level}>{text}</DocumentBulletPoint>
  // Types that no branch above or below handles are shown as plain paragraphs, so their text isn't
  // lost.
  if (type !== 'heading') {
    return (
      <AppText selectable variant="reply">
        {text}
      </AppText>
    )
  }
  // A heading without a level counts as level 1. Levels of 1 or less get the larger style and more
  // space above, while levels 2, 3 and deeper look alike.
  const isTop = (level ?? 1) <= 1
  return (
    <AppText
      selectable
      role="heading"
      variant={isTop ? 'replyHeading' : 'replySubheading'}
      style={{ paddingTop: isTop ? space.sm : space.xs }}
    >
      {text}
    </AppText>
  )
}

/**
 * The first row is taken as the header, for its look as well as for its accessibility role. Rows
 * may differ in length, because a cell's place depends only on the cells before it in the same
 * row.
 */
function WordTable({ rows }: { rows: readonly (readonly string[])[] }) {
  const styles = useStyles()
  return (
    <View style={styles.table}>
      {/* Without `flexGrow: 0`, phones would make the table as high as the page and push the text below it away. */}
      <ScrollView horizontal tabIndex={0} style={{ flexGrow: 0 }}>
        <View role="table">
          <LazyRows>
            {rows.map((row, rowIndex) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows have no ids
              <View key={rowIndex} role="row" style={[styles.row, rowIndex === 0 && styles.header]}>
                <LazyRows>
                  {row.map((text, column) => (
                    <View
                      // biome-ignore lint/suspicious/noArrayIndexKey: cells have no ids
                      key={column}
                      role={rowIndex === 0 ? 'columnheader' : 'cell'}
                      style={[styles.cell, column > 0 && styles.beside]}
                    >
                      <AppText selectable variant="secondary" style={rowIndex === 0 && { fontWeight: '500' }}>
                        {text}
                      </AppText>
                    </View>
                  ))}
                </LazyRows>
              </View>
            ))}
          </LazyRows>
        </View>
      </ScrollView>
    </View>
  )
}

/**
 * The fixed cell width is what lines the columns up, since each row is laid out on its own: three
 * columns are always 444 wide. A narrow table stays as narrow as its cells, and a wider one stops
 * at the page width and scrolls inside. `overflow` clips the header's background to the rounded
 * corners.
 */
const useStyles = themedStyles(colors => ({
  table: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
  },
  row: { flexDirection: 'row', borderBottomWidth: 1, borderBottomColor: colors.hairline },
  header: { backgroundColor: colors.fillSecondary },
  cell: { width: 148, paddingHorizontal: space.md, paddingVertical: space.sm },
  beside: { borderLeftWidth: 1, borderLeftColor: colors.hairline },
}))
