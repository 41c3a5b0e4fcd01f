// Actions for the items in the list of Space. The computer carries them out, then the list is loaded again.

import { useState } from 'react'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { type TextKey, t } from '@/i18n'
import { type SpaceItemSummary, toSpaceItemSummary } from '@/tarn/space/spaceItems'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPromptHost'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { createExpectedRevisionParams } from '../expectedRevisionParams'
import { openSpaceItem } from '../openSpaceItem'
import type { SpaceStore } from '../spaceStore'

/**
 * `store` supplies both the current revisions and the reload after a change, so it should be the
 * store whose items the screen lists.
 */
export function useSpaceItemCommands(store: SpaceStore) {
  const { command } = useConnection()
  const [pendingDocumentTitle, setPendingDocumentTitle] = useState<string | null>(null)

  // Shared path of pinning, renaming and trashing: build the revision parameters, send the change,
  // then load the store again. Failures end in `reportRefusal` instead of being rethrown, so a
  // caller can't tell from the promise whether the change went through.
  const updateItem = async (
    errorTitle: TextKey,
    item: SpaceItemSummary,
    sendChange: (revisionParams: ReturnType<typeof createExpectedRevisionParams>) => Promise<unknown>,
  ) => {
    const currentItem = () => store.snapshot().items?.find(({ id }) => id === item.id)
    // Worked out before the request from two views of the item: the one the caller passed in and
    // the one the store holds now, which is undefined if the item has left the list.
    const revisionParams = createExpectedRevisionParams(item, currentItem())
    try {
      await sendChange(revisionParams)
    } catch (reason) {
      // `before` is a plain value and `current` a function on purpose: the store can change during
      // `refresh`, and the function then returns the newer revision.
      const displayedRevision = {
        before: revisionParams.expectedRevision,
        current: () => currentItem()?.revision,
        refresh: () => store.load(),
      }
      await reportRefusal(t(errorTitle), reason, displayedRevision)
      return
    }
    await store.load()
  }

  return {
    /** Title of the document that the computer is creating, or null. */
    making: pendingDocumentTitle,

    async createDocument(): Promise<void> {
      const draft = fieldDraft('new document')
      const answer = await promptText({ title: t('New document'), confirm: t('Create'), draft })
      if (answer === null) return
      // Called before the request, because the user may leave the page while the computer is
      // creating the document. The callback that opens it goes through this guard.
      const ifStillHere = guardNavigation()
      const title = answer.trim() || t('Untitled document')
      setPendingDocumentTitle(title)
      try {
        const { page } = await command('pages.mutate', { op: 'create', title, kind: 'page' })
        draft.removeAnswer(answer)
        void store.load()
        ifStillHere(() => openSpaceItem(toSpaceItemSummary(page), []))
      } catch (reason) {
        reportFailure(t("Couldn't create document"), reason)
      } finally {
        // Runs after success and failure alike, so a failed creation doesn't leave a pending title
        // in the list.
        setPendingDocumentTitle(null)
      }
    },

    // The new state is the opposite of what the passed item shows, not of what the store holds, so
    // pass the item as it was displayed.
    togglePin: (item: SpaceItemSummary) =>
      updateItem("Couldn't update item", item, revisionParams =>
        command('pages.mutate', { op: 'pin', ...revisionParams, pinned: !item.pinned }),
      ),

    async rename(item: SpaceItemSummary): Promise<void> {
      const draft = fieldDraft(`item name:${item.id}`)
      const promptOptions = {
        title: t('Rename item'),
        initial: item.title,
        confirm: t('Rename'),
        draft,
      }
      const answer = await promptText(promptOptions)
      const title = answer?.trim()
      if (!title || title === item.title) return
      // The draft is cleared inside the callback, after the command. If the command rejects, that
      // step is skipped and the typed name isn't removed.
      await updateItem("Couldn't update item", item, async revisionParams => {
        await command('pages.mutate', { op: 'rename', ...revisionParams, title })
        draft.removeAnswer(title)
      })
    },

    async trash(item: SpaceItemSummary): Promise<void> {
      const confirmation = {
        title: t('Move to trash?'),
        message: t('You can restore it from trash within 30 days.'),
        confirm: t('Move to trash'),
        destructive: true,
      }
      // Nothing is sent unless the user confirms.
      if (!(await ask(confirmation))) return
      await updateItem("Couldn't move to trash", item, revisionParams =>
        command('pages.mutate', { op: 'trash', ...revisionParams }),
      )
    },
  }
}

export type SpaceItemCommands = ReturnType<typeof useSpaceItemCommands>
