// What can be done to the item that the viewer shows. The computer does it, and its answer shows at once.

import { useConnection } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import { keptText } from '@/features/sessions/keptFields'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { chatHref, openConversationFromPage } from '@/features/shell/navigate'
import { type TextKey, t } from '@/i18n'
import { buildSpaceEditPrompt, type SpaceItemKind } from '@/tarn/space/items'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useStableCallback } from '@/ui/useStableCallback'
import { askInChat, askInNewChat } from '../askTarn'
import type { ItemContent } from '../itemContent'
import { revised } from '../revised'
import { pageOf } from './derived'

/**
 * Input of the actions: `content` decides which of them apply, while `newest` only supplies the
 * page that a change is compared with.
 */
interface Shown {
  id: string
  title: string
  kind: SpaceItemKind
  /** Of a file of a hub's library. */
  path?: string
  content: ItemContent | null
  /** As the phone knows it by now. */
  newest: ItemContent | null
  adopt: (change: Partial<ItemContent>) => void
  /** Tells what the computer refused, and reads the item again. */
  refused: (title: string, failure: unknown) => Promise<void>
}

export function useItemActions({ id, title, kind, path, content, newest, adopt, refused }: Shown) {
  const { command, computer } = useConnection()
  const page = pageOf(content)
  // Asked for when a command is put together, because newer content can arrive while the rename
  // prompt is open.
  const pageNow = useStableCallback(() => pageOf(newest))
  const output = content?.output
  // The chat of an output goes before that of a page. `||` also passes over a null or empty id.
  const madeIn = output?.threadId || page?.sourceThreadId
  const madeAt = useRemote('project.placeOfChat', madeIn ? { threadId: madeIn } : null)
  const source = useInWorkspace(({ sessions }) => sessions.find(session => session.id === madeIn))

  // Runs a change and hands whatever it throws to `refused`, so callers need no error handling of
  // their own.
  const attempt = async (failure: TextKey, work: () => Promise<unknown>) => {
    try {
      await work()
    } catch (reason) {
      await refused(t(failure), reason)
    }
  }
  const openSource = source && (() => openConversationFromPage(chatHref(source.projectId, source.id)))

  return {
    openSource,
    /** What a page of a chat names lies where that chat works. */
    place: madeAt.data?.place ?? null,

    async rename(): Promise<void> {
      if (!page) return
      const words = keptText(`item name:${page.id}`)
      const question = { title: t('Rename item'), initial: page.title, confirm: t('Rename'), words }
      const answer = await promptText(question)
      const next = answer?.trim()
      // No answer, only spaces or the old title sends nothing: "  " is trimmed to an empty string.
      if (!next || next === page.title) return
      await attempt("Couldn't update item", async () => {
        const named = revised(page, pageNow())
        adopt({ page: await command('pages.mutate', { op: 'rename', ...named, title: next }) })
        // Comes after the command, so a rename that fails never gets here.
        words.takeAnswer(next)
      })
    },

    togglePin: () =>
      attempt("Couldn't update item", async () => {
        if (!page) return
        const named = revised(page, pageNow())
        // Turns round the state that is shown: a page displayed as pinned sends `pinned: false`,
        // whatever `newest` says.
        adopt({ page: await command('pages.mutate', { op: 'pin', ...named, pinned: !page.pinned }) })
      }),

    trashOutput() {
      // Taken before the request, since the user can go elsewhere while the computer works.
      const goOn = fromHere()
      return attempt("Couldn't move to trash", async () => {
        if (!output) return
        await command('pages.outputState', { outputId: output.id, action: 'trash' })
        // Leaves only after the command has succeeded. A failure goes to `refused` instead, and
        // the item stays open.
        goOn(leaveScreen)
      })
    },

    askToEdit(wish: string): void {
      const { reference, fullPrompt } = buildSpaceEditPrompt({ id, title, kind, path }, wish)
      // A chat found among the sessions gets the reference and the wish separately. Without one, a
      // new chat gets the full prompt.
      if (source) askInChat(computer?.id, source, reference, wish)
      else askInNewChat(computer?.id, fullPrompt)
    },
  }
}
