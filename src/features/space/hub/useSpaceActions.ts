// What can be done to the pages of the space from their list. The computer does it; the list is then read anew.

import { useState } from 'react'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { keptText } from '@/features/sessions/keptFields'
import { type TextKey, t } from '@/i18n'
import { type SpaceItemSummary, toSpaceItemSummary } from '@/tarn/space/items'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { fromHere } from '@/ui/navigation/fromHere'
import { openSpaceItem } from '../openSpaceItem'
import { revised } from '../revised'
import type { SpaceShelf } from '../shelf'

export function useSpaceActions(shelf: SpaceShelf) {
  const { command } = useConnection()
  const [making, setMaking] = useState<string | null>(null)

  // Runs `work` with the revision parameters, then reloads the shelf. A rejection is reported here
  // and not passed on, so callers get a resolved promise either way, and the reload is skipped.
  const change = async (
    failure: TextKey,
    item: SpaceItemSummary,
    work: (named: ReturnType<typeof revised>) => Promise<unknown>,
  ) => {
    // Looks the item up in the snapshot at the time of the call, so a call made after a reload
    // sees the reloaded item, or undefined if it has gone.
    const now = () => shelf.snapshot().items?.find(({ id }) => id === item.id)
    const named = revised(item, now())
    try {
      await work(named)
    } catch (reason) {
      // `seen` stays fixed at the revision that was sent with the change, while `read` gives the
      // one the shelf holds when it is called, for instance after `refresh`.
      const shown = {
        seen: named.expectedRevision,
        read: () => now()?.revision,
        refresh: () => shelf.load(),
      }
      await reportRefusal(t(failure), reason, shown)
      return
    }
    await shelf.load()
  }

  return {
    /** The title of the document that the computer was asked to make. */
    making,

    async createDocument(): Promise<void> {
      const words = keptText('new document')
      const answer = await promptText({ title: t('New document'), confirm: t('Create'), words })
      // Null ends here with nothing created, but a blank answer goes on: "  " is trimmed to an
      // empty string and becomes "Untitled document".
      if (answer === null) return
      const goOn = fromHere()
      const title = answer.trim() || t('Untitled document')
      setMaking(title)
      try {
        const { page } = await command('pages.mutate', { op: 'create', title, kind: 'page' })
        // Reached once the computer has created the page, so a failed request leaves the kept text
        // alone.
        words.takeAnswer(answer)
        // Not awaited, so opening the new document doesn't wait for the list.
        void shelf.load()
        goOn(() => openSpaceItem(toSpaceItemSummary(page), []))
      } catch (reason) {
        reportFailure(t("Couldn't create document"), reason)
      } finally {
        setMaking(null)
      }
    },

    togglePin: (item: SpaceItemSummary) =>
      change("Couldn't update item", item, named =>
        command('pages.mutate', { op: 'pin', ...named, pinned: !item.pinned }),
      ),

    async rename(item: SpaceItemSummary): Promise<void> {
      const words = keptText(`item name:${item.id}`)
      const question = { title: t('Rename item'), initial: item.title, confirm: t('Rename'), words }
      const answer = await promptText(question)
      const title = answer?.trim()
      // A cancelled prompt, a blank title and an unchanged one all stop here without a request.
      // "Tides " counts as unchanged for an item titled "Tides", because the answer is trimmed
      // first.
      if (!title || title === item.title) return
      await change("Couldn't update item", item, async named => {
        await command('pages.mutate', { op: 'rename', ...named, title })
        words.takeAnswer(title)
      })
    },

    async trash(item: SpaceItemSummary): Promise<void> {
      const question = {
        title: t('Move to trash?'),
        message: t('You can restore it from trash within 30 days.'),
        confirm: t('Move to trash'),
        destructive: true,
      }
      if (!(await ask(question))) return
      await change("Couldn't move to trash", item, named =>
        command('pages.mutate', { op: 'trash', ...named }),
      )
    },
  }
}

export type SpaceActions = ReturnType<typeof useSpaceActions>
