// Shows the comments on a page and the annotations in its text. The user can add and delete annotations.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { parseInlineAnnotation } from '@/tarn/space/pageAnnotations'
import type { InlinePageComment, PageComment } from '@/tarn/space/spaceResponseShapes'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { FormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums, useColors } from '@/ui/theme/theme'
import { formatAbsoluteTimestamp } from '../timestamps'
import { LoadableList } from './LoadableList'
import type { VersionHistorySheetProps } from './VersionHistorySheet'

/**
 * While the sheet is closed, both queries get null instead of the page id. Comments and
 * annotations come from two separate methods, so one list can arrive, fail or be refreshed
 * independently of the other.
 */
export function CommentsAndAnnotationsSheet({ pageId, open, onClose }: VersionHistorySheetProps) {
  const t = useT()
  const { command } = useConnection()
  const params = open ? { pageId } : null
  const commentsResult = useRemote('pages.comments', params)
  const annotationsResult = useRemote('pages.textComments', params)
  // Refreshes both lists and resolves once both are done, so that callers can wait for the new
  // state before they go on.
  const reload = () => Promise.all([commentsResult.refresh(), annotationsResult.refresh()])
  const comments = commentsResult.data?.comments ?? []
  const annotations = annotationsResult.data?.comments ?? []
  // Sends the annotation's thread back exactly as it was shown. The computer needs it to tell
  // whether the user is deleting what they saw, so don't pass a parsed or reformatted copy.
  const remove = async ({ id: commentId, thread: shownAnnotationJson }: InlinePageComment) => {
    try {
      await command('pages.textCommentMutate', { op: 'delete', pageId, commentId, seen: shownAnnotationJson })
      haptics.selection()
      await reload()
    } catch (failure) {
      // The computer refuses to delete an annotation that has changed. Show the change before the error message.
      if (deliveryStatus(failure) === 'refused') await reload()
      // Reached after every failure, refused or not. If the computer didn't refuse, for example
      // because the connection broke, the lists stay as they are and only the message appears.
      reportFailure(t("Couldn't update item"), failure)
    }
  }
  // A query counts as loading only while it has neither data nor an error. If the comments have
  // arrived and the annotations have failed, the spinner goes away, the comments are shown, and
  // the annotations' error appears with them. If both fail, only the comments' error is shown.
  // Annotations come before comments in the same card.
  return (
    <ScrollableSheet open={open} onClose={onClose} title={t('Comments')} maxHeight="84%" keyboardAware>
      <AnnotationForm pageId={pageId} onAdded={reload} />
      <LoadableList
        loading={[commentsResult, annotationsResult].some(({ data, error }) => !data && !error)}
        error={commentsResult.error ?? annotationsResult.error}
        onRetry={reload}
        isEmpty={comments.length + annotations.length === 0}
        emptyText={t('No comments yet.')}
      >
        <ChoiceCard inset={space.xl}>
          {annotations.map(annotation => (
            <AnnotationRow
              key={annotation.id}
              annotation={annotation}
              onRemove={() => void remove(annotation)}
            />
          ))}
          {comments.map(comment => (
            <CommentRow key={comment.id} comment={comment} />
          ))}
        </ChoiceCard>
      </LoadableList>
    </ScrollableSheet>
  )
}

/** Form for a new annotation. Stores the text as a draft until the computer has received it. */
function AnnotationForm({ pageId, onAdded }: { pageId: string; onAdded: () => Promise<unknown> }) {
  // The key of each draft contains the page id, so a text begun on one page doesn't turn up on
  // another. Quote and note have separate keys and are stored independently.
  const t = useT()
  const { command } = useConnection()
  const [quote, setQuote, removeSentQuote] = useFieldDraft(`annotation quote:${pageId}`)
  const [note, setNote, removeSentNote] = useFieldDraft(`annotation:${pageId}`)
  const [saving, setSaving] = useState(false)
  // The order matters: the drafts are removed only after the command has succeeded. If it throws,
  // both removals are skipped and the user's text is still in the fields for another try.
  const save = async () => {
    setSaving(true)
    try {
      await command('pages.textCommentMutate', { op: 'save', pageId, quote, note })
      // These are the values from the render in which the button was pressed, thus the texts that
      // were sent, even if the user has typed something else in the meantime.
      removeSentQuote(quote)
      removeSentNote(note)
      haptics.success()
      await onAdded()
    } catch (failure) {
      reportFailure(t("Couldn't update item"), failure)
    } finally {
      // Runs after success and failure alike. Because the reload is awaited above, the button
      // stays busy until the new annotation's list has been requested again, not just until the
      // command is answered.
      setSaving(false)
    }
  }
  // Only the note is required. A note of three spaces trims to an empty string and keeps the
  // button disabled, while an empty quote is fine. The note is sent as typed, without trimming.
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
        variant="strong"
        label={saving ? t('Saving…') : t('Add annotation')}
        busy={saving}
        disabled={!note.trim()}
        onPress={() => void save()}
        style={{ alignSelf: 'flex-end' }}
      />
    </View>
  )
}

/**
 * The quote and the body are both packed into the thread string and are parsed from it on each
 * render. An annotation without a quote shows just its body.
 */
function AnnotationRow({ annotation, onRemove }: { annotation: InlinePageComment; onRemove: () => void }) {
  const t = useT()
  const { muted } = useColors()
  const { quote, body } = parseInlineAnnotation(annotation.thread)
  return (
    <View style={ROW_STYLE}>
      <View style={ROW_HEADER_STYLE}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flex: 1 }}>
          {t('Inline annotation')}
        </AppText>
        <Pressable
          role="button"
          aria-label={t('Delete')}
          hitSlop={space.lg}
          onPress={onRemove}
          style={({ pressed }) => pressed && PRESSED_STYLE}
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

/**
 * Every author other than 'local-user' is shown as Tarn. Unlike annotations, comments have no
 * delete button here.
 */
function CommentRow({ comment: { author, createdAt, content } }: { comment: PageComment }) {
  const t = useT()
  return (
    <View style={ROW_STYLE}>
      <View style={ROW_HEADER_STYLE}>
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

const ROW_STYLE = { gap: space.xs, paddingHorizontal: space.xl, paddingVertical: space.lg }
/**
 * Without "as const", TypeScript would widen 'row' and 'center' to string, which the style prop of
 * View doesn't accept. ROW_STYLE holds only numbers and doesn't need it.
 */
const ROW_HEADER_STYLE = { flexDirection: 'row', alignItems: 'center', gap: space.md } as const
