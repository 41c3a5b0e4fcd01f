// What people said about a page: comments, and notes at places of its text, which can be added here.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useKeptText } from '@/features/sessions/keptFields'
import { useT } from '@/i18n'
import { deliveryAfter } from '@/tarn/link/failures'
import { parseInlineAnnotation } from '@/tarn/space/annotations'
import type { PageComment, PageTextComment } from '@/tarn/space/records'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { FormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums, useColors } from '@/ui/theme/theme'
import { formatAbsoluteTimestamp } from '../timestamps'
import { SheetList } from './SheetList'
import type { PageSheetProps } from './VersionHistorySheet'

export function CommentsAndAnnotationsSheet({ pageId, open, onClose }: PageSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const asked = open ? { pageId } : null
  const said = useRemote('pages.comments', asked)
  const noted = useRemote('pages.textComments', asked)
  const load = () => Promise.all([said.refresh(), noted.refresh()])
  const comments = said.data?.comments ?? []
  const notes = noted.data?.comments ?? []
  const remove = async ({ id: commentId, thread: seen }: PageTextComment) => {
    try {
      await command('pages.textCommentMutate', { op: 'delete', pageId, commentId, seen })
      haptics.selection()
      await load()
    } catch (failure) {
      // What was answered since is shown first.
      if (deliveryAfter(failure) === 'refused') await load()
      reportFailure(t("Couldn't update item"), failure)
    }
  }
  return (
    <PageSheet open={open} onClose={onClose} title={t('Comments')} maxHeight="84%" keyboardAware>
      <NewAnnotation pageId={pageId} onAdded={load} />
      <SheetList
        loading={[said, noted].some(({ data, error }) => !data && !error)}
        error={said.error ?? noted.error}
        onRetry={load}
        isEmpty={comments.length + notes.length === 0}
        emptyText={t('No comments yet.')}
      >
        <ChoiceCard inset={space.xl}>
          {notes.map(note => (
            <AnnotationRow key={note.id} note={note} onRemove={() => void remove(note)} />
          ))}
          {comments.map(comment => (
            <CommentRow key={comment.id} comment={comment} />
          ))}
        </ChoiceCard>
      </SheetList>
    </PageSheet>
  )
}

/** Keeps what was written until the computer has it. */
function NewAnnotation({ pageId, onAdded }: { pageId: string; onAdded: () => Promise<unknown> }) {
  const t = useT()
  const { command } = useConnection()
  const [quote, setQuote, takeQuote] = useKeptText(`annotation quote:${pageId}`)
  const [note, setNote, takeNote] = useKeptText(`annotation:${pageId}`)
  const [saving, setSaving] = useState(false)
  const save = async () => {
    setSaving(true)
    try {
      await command('pages.textCommentMutate', { op: 'save', pageId, quote, note })
      takeQuote(quote)
      takeNote(note)
      haptics.success()
      await onAdded()
    } catch (failure) {
      reportFailure(t("Couldn't update item"), failure)
    } finally {
      setSaving(false)
    }
  }
  return (
    <View style={{ gap: space.md }}>
      <FormField
        label={t('Selected quote (optional)')}
        title=""
        placeholder={t('Selected quote (optional)')}
        value={quote}
        onChangeText={setQuote}
        prose
      />
      <FormField
        label={t('Add an annotation or note…')}
        title=""
        placeholder={t('Add an annotation or note…')}
        value={note}
        onChangeText={setNote}
        lines={2}
        prose
      />
      <PillButton
        tall
        look="strong"
        label={saving ? t('Saving…') : t('Add annotation')}
        busy={saving}
        disabled={!note.trim()}
        onPress={() => void save()}
        style={{ alignSelf: 'flex-end' }}
      />
    </View>
  )
}

function AnnotationRow({ note, onRemove }: { note: PageTextComment; onRemove: () => void }) {
  const t = useT()
  const { muted } = useColors()
  const { quote, body } = parseInlineAnnotation(note.thread)
  return (
    <View style={ROW}>
      <View style={HEAD}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flex: 1 }}>
          {t('Inline annotation')}
        </AppText>
        <Pressable
          role="button"
          aria-label={t('Delete')}
          hitSlop={space.lg}
          onPress={onRemove}
          style={({ pressed }) => pressed && PRESSED}
        >
          <Icon name="trash" size={14} color={muted} />
        </Pressable>
      </View>
      {quote && (
        <AppText variant="secondary" tone="accent" numberOfLines={2} style={{ fontStyle: 'italic' }}>
          {`“${quote}”`}
        </AppText>
      )}
      <AppText>{body}</AppText>
    </View>
  )
}

function CommentRow({ comment: { author, createdAt, content } }: { comment: PageComment }) {
  const t = useT()
  return (
    <View style={ROW}>
      <View style={HEAD}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flex: 1 }}>
          {author === 'local-user' ? t('You') : 'Tarn'}
        </AppText>
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {formatAbsoluteTimestamp(createdAt)}
        </AppText>
      </View>
      <AppText>{content}</AppText>
    </View>
  )
}

const ROW = { gap: space.xs, paddingHorizontal: space.xl, paddingVertical: space.lg }
const HEAD = { flexDirection: 'row', alignItems: 'center', gap: space.md } as const
