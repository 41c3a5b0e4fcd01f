// What agents would like to change in a page. Nothing of it happens before the user accepts it.
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { inOneParagraph, visibleText } from '@/i18n/visibleText'
import { draftChanges } from '@/tarn/space/draftChanges'
import type { PageDraft } from '@/tarn/space/records'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { FoldedText } from '@/ui/text/FoldedText'
import { panel, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { formatAbsoluteTimestamp } from '../timestamps'

interface DraftsReviewSheetProps {
  pageId: string
  /** As the user reads the page: the computer refuses to change one that has moved on. */
  revision?: number
  /** The page as its editor keeps it: drafts name its parts. */
  richContent?: string
  /** Those that are still open. */
  drafts: readonly PageDraft[]
  open: boolean
  onClose: () => void
  /** Shows the drafts that are left, and reads the page again. */
  onResolved: (drafts: readonly PageDraft[]) => Promise<void>
  onRefused: (title: string, failure: unknown) => Promise<void>
}

export function DraftsReviewSheet({
  pageId,
  revision,
  richContent,
  drafts,
  open,
  onClose,
  onResolved,
  onRefused,
}: DraftsReviewSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const [resolving, setResolving] = useState<ReadonlySet<string>>(new Set())
  const resolve = async (draft: PageDraft, action: 'accept' | 'discard') => {
    const { id } = draft
    setResolving(now => new Set([...now, id]))
    try {
      const question = { pageId, draftIds: [id], action, seen: draft, ...(revision && { revision }) }
      const reply = await command('pages.draftsMutate', question)
      haptics.success()
      await onResolved(reply.drafts)
    } catch (failure) {
      await onRefused(t("Couldn't update item"), failure)
    } finally {
      setResolving(now => new Set([...now].filter(each => each !== id)))
    }
  }
  return (
    <PageSheet open={open} onClose={onClose} title={t('AI draft edits')} maxHeight="82%">
      {drafts.length === 0 ? (
        <AppText tone="muted" style={[CENTERED_TEXT, { padding: space.xxl }]}>
          {t('No pending AI drafts.')}
        </AppText>
      ) : (
        <Rows>
          {drafts.map(draft => (
            <DraftCard
              key={draft.id}
              draft={draft}
              richContent={richContent}
              busy={resolving.has(draft.id)}
              onResolve={action => void resolve(draft, action)}
            />
          ))}
        </Rows>
      )}
    </PageSheet>
  )
}

interface DraftCardProps {
  draft: PageDraft
  richContent: string | undefined
  busy: boolean
  onResolve: (action: 'accept' | 'discard') => void
}

const FIRST_LINES = 6

function DraftCard({ draft, richContent, busy, onResolve }: DraftCardProps) {
  const { summary, createdAt, ops } = draft
  const t = useT()
  const styles = useStyles()
  const { goes, comes } = useMemo(() => draftChanges(ops, richContent), [ops, richContent])
  const gone = goes.map(({ text, blockId }) => {
    const part = t('Content that can’t be previewed')
    return text ?? (blockId ? `${part} (${blockId})` : part)
  })
  const isStill = useStoodStill(JSON.stringify([draft, gone]))
  return (
    <View style={styles.card}>
      <View style={{ flexDirection: 'row', gap: space.md }}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={2} style={{ flex: 1 }}>
          {inOneParagraph(summary ?? '') || t('Suggested edit')}
        </AppText>
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {formatAbsoluteTimestamp(createdAt)}
        </AppText>
      </View>
      <Change label={t('Removes')} tone="deletions" texts={gone} />
      <Change label={t('Adds')} tone="additions" texts={comes} />
      <View style={styles.choices}>
        <PillButton
          tall
          label={t('Discard')}
          disabled={busy || !isStill}
          onPress={() => onResolve('discard')}
        />
        <PillButton
          tall
          look="strong"
          label={busy ? t('Applying…') : t('Accept edit')}
          disabled={busy || !isStill}
          onPress={() => onResolve('accept')}
        />
      </View>
    </View>
  )
}

interface ChangeProps {
  label: string
  tone: 'additions' | 'deletions'
  texts: readonly string[]
}

/** Each kind in a block of its own: neither can stand below the edge of the other. */
function Change({ label, tone, texts }: ChangeProps) {
  if (texts.length === 0) return null
  const text = texts.map(each => visibleText(each)).join('\n\n')
  return (
    <View style={{ gap: space.xs }}>
      <AppText variant="caption" tone={tone}>
        {label}
      </AppText>
      <FoldedText variant="secondary" text={text} lines={FIRST_LINES} />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  choices: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: space.md },
  card: { gap: space.lg, padding: space.xl, ...panel(colors, radii.cardGroup) },
}))
