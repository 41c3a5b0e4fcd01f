// What can be done to a chat wherever it is listed, with the questions that come first and what is told of a failure.

import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/records'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/promptState'
import { fromHere } from '@/ui/navigation/fromHere'
import { ofChat } from './aboutChat'
import { keptText } from './keptFields'
import { useWorkspace } from './useWorkspace'

interface SessionActions {
  rename: (session: SessionSummary) => Promise<void>
  togglePin: (session: SessionSummary) => Promise<void>
  archive: (session: SessionSummary) => Promise<void>
  remove: (session: SessionSummary) => Promise<void>
}

/** `onGone` leads away from a chat that was archived or deleted, unless the user went by himself. */
export function useSessionActions(onGone: (session: SessionSummary) => void = () => {}): SessionActions {
  const { renameSession, pinSession, archiveSession, deleteSession } = useWorkspace()
  const attempt = async ({ title }: SessionSummary, failure: string, work: () => Promise<void>) => {
    try {
      await work()
      return true
    } catch (error) {
      reportFailure(failure, error, ofChat(title))
      return false
    }
  }
  return {
    async rename(session) {
      const words = keptText(`chat name:${session.id}`)
      const title = await promptText({
        title: t('Rename chat'),
        initial: session.title,
        confirm: t('Rename'),
        words,
      })
      if (!title || title === session.title) return
      if (await attempt(session, t('Could not rename the chat'), () => renameSession(session, title)))
        words.takeAnswer(title)
    },
    async togglePin(session) {
      const { id, pinned } = session
      const failure = pinned ? t('Could not unpin the chat') : t('Could not pin the chat')
      await attempt(session, failure, () => pinSession(id, !pinned))
    },
    async archive(session) {
      const goOn = fromHere()
      if (await attempt(session, t('Could not archive the chat'), () => archiveSession(session.id)))
        goOn(() => onGone(session))
    },
    async remove(session) {
      const sure = await ask({
        title: t('Delete “{title}”?', { title: session.title }),
        message: t('This can’t be undone.'),
        confirm: t('Delete'),
        destructive: true,
      })
      if (!sure) return
      const goOn = fromHere()
      if (await attempt(session, t('Could not delete the chat'), () => deleteSession(session)))
        goOn(() => onGone(session))
    },
  }
}
