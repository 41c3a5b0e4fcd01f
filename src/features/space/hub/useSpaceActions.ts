// What can be done to the pages of the space from their list. The computer does it; the list is then read anew.
import { useNavigation } from 'expo-router'
import { useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { type TextKey, t } from '@/i18n'
import { type SpaceItemSummary, toSpaceItemSummary } from '@/tarn/space/items'
import { ask, reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { openSpaceItem } from '../openSpaceItem'
import type { SpaceShelf } from '../shelf'

export function useSpaceActions(shelf: SpaceShelf) {
  const { command } = useConnection()
  const navigation = useNavigation()
  /** The title of a document that could not be made. */
  const unmade = useRef('')
  const [making, setMaking] = useState<string | null>(null)

  const change = async (failure: TextKey, work: () => Promise<unknown>) => {
    try {
      await work()
    } catch (reason) {
      reportFailure(t(failure), reason)
      return
    }
    await shelf.load()
  }
  const revised = ({ id, revision }: SpaceItemSummary) => ({ pageId: id, expectedRevision: revision })

  return {
    /** The title of the document that the computer was asked to make. */
    making,

    async createDocument(): Promise<void> {
      const answer = await promptText({
        title: t('New document'),
        initial: unmade.current,
        confirm: t('Create'),
      })
      if (answer === null) return
      const title = answer.trim() || t('Untitled document')
      setMaking(title)
      try {
        const { page } = await command('pages.mutate', { op: 'create', title, kind: 'page' })
        unmade.current = ''
        void shelf.load()
        // Whoever left meanwhile stays where he is.
        if (navigation.isFocused()) openSpaceItem(toSpaceItemSummary(page), [])
      } catch (reason) {
        unmade.current = answer
        reportFailure(t("Couldn't create document"), reason)
      } finally {
        setMaking(null)
      }
    },

    togglePin: (item: SpaceItemSummary) =>
      change("Couldn't update item", () =>
        command('pages.mutate', { op: 'pin', ...revised(item), pinned: !item.pinned }),
      ),

    async rename(item: SpaceItemSummary): Promise<void> {
      const answer = await promptText({ title: t('Rename item'), initial: item.title, confirm: t('Rename') })
      const title = answer?.trim()
      if (!title || title === item.title) return
      await change("Couldn't update item", () =>
        command('pages.mutate', { op: 'rename', ...revised(item), title }),
      )
    },

    async trash(item: SpaceItemSummary): Promise<void> {
      const question = {
        title: t('Move to trash?'),
        message: t('You can restore it from trash within 30 days.'),
        confirm: t('Move to trash'),
        destructive: true,
      }
      if (!(await ask(question))) return
      await change("Couldn't move to trash", () => command('pages.mutate', { op: 'trash', ...revised(item) }))
    },
  }
}

export type SpaceActions = ReturnType<typeof useSpaceActions>
