// Actions for a chat in any list, with their confirmations and error dialogs.

import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/textPromptState'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { createDialogTitleFormatter } from './chatDialogTitles'
import { fieldDraft } from './fieldDrafts'
import { useWorkspace } from './useWorkspace'

/**
 * Four chat actions share one pattern: the workspace operation runs inside `attempt`, which turns
 * a rejection into an error dialog and a boolean. The follow-up step depends on that boolean, so a
 * failed operation neither clears a rename draft nor leaves the page, and the caller doesn't see
 * the rejection.
 */
interface SessionActions {
  rename: (session: SessionSummary) => Promise<void>
  togglePin: (session: SessionSummary) => Promise<void>
  archive: (session: SessionSummary) => Promise<void>
  remove: (session: SessionSummary) => Promise<void>
}

/**
 * `onRemoved` is called after a chat was archived or deleted, to leave its page. It isn't called if the user has
 * already left.
 */
export function useSessionActions(onRemoved: (session: SessionSummary) => void = () => {}): SessionActions {
  const { renameSession, pinSession, archiveSession, deleteSession } = useWorkspace()
  const attempt = async ({ title }: SessionSummary, failure: string, work: () => Promise<void>) => {
    try {
      await work()
      return true
    } catch (error) {
      reportFailure(failure, error, createDialogTitleFormatter(title))
      return false
    }
  }
  return {
    async rename(session) {
      const draft = fieldDraft(`chat name:${session.id}`)
      const title = await promptText({
        title: t('Rename chat'),
        initial: session.title,
        confirm: t('Rename'),
        draft,
      })
      // An empty result or the unchanged title ends here, before any request and without touching
      // the draft.
      if (!title || title === session.title) return
      if (await attempt(session, t('Could not rename the chat'), () => renameSession(session, title)))
        draft.removeAnswer(title)
    },
    async togglePin(session) {
      const { id, pinned } = session
      // Both the text and the request derive from the state before the tap: with `pinned` true,
      // the unpin text is chosen and `pinSession` gets false.
      const failure = pinned ? t('Could not unpin the chat') : t('Could not pin the chat')
      await attempt(session, failure, () => pinSession(id, !pinned))
    },
    async archive(session) {
      // Taken before the await, because it has to remember the page on which the user acted.
      const ifStillHere = guardNavigation()
      if (await attempt(session, t('Could not archive the chat'), () => archiveSession(session.id)))
        ifStillHere(() => onRemoved(session))
    },
    async remove(session) {
      const sure = await ask({
        title: t('Delete “{title}”?', { title: session.title }),
        message: t('This can’t be undone.'),
        confirm: t('Delete'),
        destructive: true,
      })
      if (!sure) return
      // Taken only after the user has confirmed, so the guard covers the wait for the deletion and
      // not the time in the dialog.
      const ifStillHere = guardNavigation()
      if (await attempt(session, t('Could not delete the chat'), () => deleteSession(session)))
        ifStillHere(() => onRemoved(session))
    },
  }
}
