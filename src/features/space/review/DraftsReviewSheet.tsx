// Lists the changes that agents suggest for a page. A change is only applied if the user accepts it.
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { joinLinesIntoParagraph, markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import type { SuggestedPageEdit } from '@/tarn/space/spaceResponseShapes'
import { summarizeSuggestedEdit } from '@/tarn/space/summarizeSuggestedEdit'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { ExpandableText } from '@/ui/text/ExpandableText'
import { panelBoxStyle, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { formatAbsoluteTimestamp } from '../timestamps'

type DraftAction = 'accept' | 'discard'

interface DraftsReviewSheetProps {
  pageId: string
  /** The revision that the user sees. The computer refuses to change a page that has a newer one. */
  revision?: number
  /** The page in the editor's format. Drafts refer to its blocks by id. */
  richContent?: string
  /** Only the drafts that are still open. */
  drafts: readonly SuggestedPageEdit[]
  open: boolean
  onClose: () => void
  /**
   * Receives the page's drafts after the change, which may include resolved ones. Updates the list and loads the page
   * again.
   */
  onResolved: (drafts: readonly SuggestedPageEdit[]) => Promise<void>
  /** Reports the error. If the computer refused the change, also loads the page again. */
  onFailure: (title: string, failure: unknown) => Promise<void>
}

export function DraftsReviewSheet({
  pageId,
  revision,
  richContent,
  drafts,
  open,
  onClose,
  onResolved,
  onFailure,
}: DraftsReviewSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const [pendingActions, setPendingActions] = useState<ReadonlyMap<string, DraftAction>>(new Map())
  // An accepted edit changes the page's revision. Until the page has been loaded again, the computer would refuse
  // every other decision.
  const isAccepting = [...pendingActions.values()].includes('accept')
  const resolve = async (draft: SuggestedPageEdit, action: DraftAction) => {
    const { id } = draft
    setPendingActions(now => new Map([...now, [id, action]]))
    try {
      const payload = { pageId, draftIds: [id], action, seen: draft, ...(revision && { revision }) }
      const response = await command('pages.draftsMutate', payload)
      haptics.success()
      await onResolved(response.drafts)
    } catch (failure) {
      await onFailure(t("Couldn't update item"), failure)
    } finally {
      setPendingActions(now => new Map([...now].filter(([draftId]) => draftId !== id)))
    }
  }
  return (
    <ScrollableSheet open={open} onClose={onClose} title={t('AI draft edits')} maxHeight="82%">
      {drafts.length === 0 ? (
        <AppText tone="muted" style={[CENTERED_TEXT, { padding: space.xxl }]}>
          {t('No pending AI drafts.')}
        </AppText>
      ) : (
        <LazyRows>
          {drafts.map(draft => (
            <DraftCard
              key={draft.id}
              draft={draft}
              richContent={richContent}
              busy={pendingActions.has(draft.id)}
              disabled={isAccepting || pendingActions.has(draft.id)}
              onResolve={action => void resolve(draft, action)}
            />
          ))}
        </LazyRows>
      )}
    </ScrollableSheet>
  )
}

interface DraftCardProps {
  draft: SuggestedPageEdit
  richContent: string | undefined
  busy: boolean
  disabled: boolean
  onResolve: (action: DraftAction) => void
}

const COLLAPSED_LINES = 6

function DraftCard({ draft, richContent, busy, disabled, onResolve }: DraftCardProps) {
  const { summary, createdAt, ops } = draft
  const t = useT()
  const styles = useStyles()
  const { removed, added } = useMemo(() => summarizeSuggestedEdit(ops, richContent), [ops, richContent])
  const removedTexts = removed.map(({ text, blockId }) => {
    const partLabel = t('Content that can’t be previewed')
    return text ?? (blockId ? `${partLabel} (${blockId})` : partLabel)
  })
  const canAnswer = useCanAnswer(JSON.stringify([draft, removedTexts]))
  return (
    <View style={styles.card}>
      <View style={{ flexDirection: 'row', gap: space.md }}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={2} style={{ flex: 1 }}>
          {joinLinesIntoParagraph(summary ?? '') || t('Suggested edit')}
        </AppText>
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {formatAbsoluteTimestamp(createdAt)}
        </AppText>
      </View>
      <ChangedTexts label={t('Removes')} tone="deletions" texts={removedTexts} />
      <ChangedTexts label={t('Adds')} tone="additions" texts={added} />
      <View style={styles.choices}>
        <PillButton
          tall
          label={t('Discard')}
          disabled={disabled || !canAnswer}
          onPress={() => onResolve('discard')}
        />
        <PillButton
          tall
          variant="strong"
          label={busy ? t('Applying…') : t('Accept edit')}
          disabled={disabled || !canAnswer}
          onPress={() => onResolve('accept')}
        />
      </View>
    </View>
  )
}

interface ChangedTextsProps {
  label: string
  tone: 'additions' | 'deletions'
  texts: readonly string[]
}

/**
 * Shows either the removed or the added texts of a change. They are collapsed separately, so that a long text of one
 * kind can't hide the other.
 */
function ChangedTexts({ label, tone, texts }: ChangedTextsProps) {
  if (texts.length === 0) return null
  const text = texts.map(each => markInvisibleCharacters(each)).join('\n\n')
  return (
    <View style={{ gap: space.xs }}>
      <AppText variant="caption" tone={tone}>
        {label}
      </AppText>
      <ExpandableText variant="secondary" text={text} lines={COLLAPSED_LINES} />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  choices: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: space.md },
  card: { gap: space.lg, padding: space.xl, ...panelBoxStyle(colors, radii.cardGroup) },
}))
