// Actions for the item in the viewer. The computer carries them out, and its response is shown immediately.

import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { chatHref, openConversationFromPage } from '@/features/shell/chatNavigation'
import { type TextKey, t } from '@/i18n'
import { buildSpaceEditPrompt, type SpaceItemKind } from '@/tarn/space/spaceItems'
import { promptText } from '@/ui/dialogs/TextPromptHost'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useStableCallback } from '@/ui/useStableCallback'
import { createExpectedRevisionParams } from '../expectedRevisionParams'
import type { SpaceItemContent } from '../itemContent'
import { openChatWithDraft, openNewChatWithDraft } from '../openChatWithDraft'
import { findSpacePage } from './parseItemContent'

/**
 * What the user sees and what the phone knows are passed separately, because a change starts from
 * the displayed page but also takes the latest one into account.
 */
interface SpaceItemViewerActionsOptions {
  id: string
  title: string
  kind: SpaceItemKind
  /** Path of a file that isn't a page, such as one in a hub's library. */
  path?: string
  content: SpaceItemContent | null
  /** The latest content that the phone has. It can be newer than what the user sees. */
  newest: SpaceItemContent | null
  /**
   * Gets only the fields that a response replaces, such as `{ page }`, so the implementation has
   * to merge them into the content.
   */
  updateContent: (change: Partial<SpaceItemContent>) => void
  /** Reports the error. If the computer refused the change, also loads the item again. */
  reportActionFailure: (title: string, failure: unknown) => Promise<void>
}

export function useSpaceItemViewerActions({
  id,
  title,
  kind,
  path,
  content,
  newest,
  updateContent,
  reportActionFailure,
}: SpaceItemViewerActionsOptions) {
  const { command, computer } = useConnection()
  const page = findSpacePage(content)
  // Called inside the actions rather than read at render, because polling can bring a newer page
  // while the rename prompt is open.
  const getLatestPage = useStableCallback(() => findSpacePage(newest))
  const output = content?.output
  // An output's chat takes precedence over the page's. An output without a chat can have a null
  // `threadId`, which `||` skips.
  const sourceThreadId = output?.threadId || page?.sourceThreadId
  const folderResult = useRemote('project.placeOfChat', sourceThreadId ? { threadId: sourceThreadId } : null)
  // Stays undefined if the item has no source chat or the workspace doesn't list it. `openSource`
  // is then undefined too, and `requestEdit` uses a new chat.
  const sourceChat = useWorkspaceSelector(({ sessions }) =>
    sessions.find(session => session.id === sourceThreadId),
  )

  // Shared error path of the changes below. The action's error is reported under the translated
  // title and not thrown again, so callers can't tell from the promise whether the change
  // succeeded.
  const runAction = async (errorTitle: TextKey, action: () => Promise<unknown>) => {
    try {
      await action()
    } catch (reason) {
      await reportActionFailure(t(errorTitle), reason)
    }
  }
  const openSourceChat =
    sourceChat && (() => openConversationFromPage(chatHref(sourceChat.projectId, sourceChat.id)))

  return {
    openSource: openSourceChat,
    /** The folder in which the item's chat works. Relative paths on the page start there. */
    fileScope: folderResult.data?.place ?? null,

    async rename(): Promise<void> {
      if (!page) return
      // The key contains the page id, so text typed for one page doesn't turn up when another is
      // renamed.
      const draft = fieldDraft(`item name:${page.id}`)
      const promptOptions = {
        title: t('Rename item'),
        initial: page.title,
        confirm: t('Rename'),
        draft,
      }
      const answer = await promptText(promptOptions)
      const newTitle = answer?.trim()
      // Without an answer there is nothing to trim, so `newTitle` is undefined. " Tides " for a
      // page called "Tides" also ends here, because the spaces are removed before the comparison.
      if (!newTitle || newTitle === page.title) return
      await runAction("Couldn't update item", async () => {
        const revisionParams = createExpectedRevisionParams(page, getLatestPage())
        updateContent({
          page: await command('pages.mutate', { op: 'rename', ...revisionParams, title: newTitle }),
        })
        // Runs only once the computer has accepted the title. If the command throws, this line is
        // skipped and the draft isn't touched.
        draft.removeAnswer(newTitle)
      })
    },

    togglePin: () =>
      runAction("Couldn't update item", async () => {
        // Outputs and library files without a page end here silently, with no request and no
        // error.
        if (!page) return
        const revisionParams = createExpectedRevisionParams(page, getLatestPage())
        // `pinned` is the opposite of what the user sees, not of the latest page: if the item
        // looks unpinned, a tap sends `true` even if it was pinned elsewhere meanwhile.
        updateContent({
          page: await command('pages.mutate', { op: 'pin', ...revisionParams, pinned: !page.pinned }),
        })
      }),

    trashOutput() {
      // Must be created before the request. Created afterwards, it would refer to the screen that
      // the user has moved to in the meantime.
      const ifStillHere = guardNavigation()
      return runAction("Couldn't move to trash", async () => {
        if (!output) return
        await command('pages.outputState', { outputId: output.id, action: 'trash' })
        // Closes the viewer only after the computer has moved the output. If that fails, the item
        // stays open and the error is reported.
        ifStillHere(leaveScreen)
      })
    },

    requestEdit(instruction: string): void {
      // Both forms of the prompt are built from the same item and instruction. The existing chat
      // gets `reference` with the instruction beside it, while a new chat gets only `fullPrompt`.
      const { reference, fullPrompt } = buildSpaceEditPrompt({ id, title, kind, path }, instruction)
      if (sourceChat) openChatWithDraft(computer?.id, sourceChat, reference, instruction)
      else openNewChatWithDraft(computer?.id, fullPrompt)
    },
  }
}
