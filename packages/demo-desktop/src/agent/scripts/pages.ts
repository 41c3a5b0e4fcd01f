// What agents make for the space: pages, and the changes that people ask for.
import type { DraftOp, KeptPage, PageContent } from '../../workspace/space.ts'
import type { Script } from '../script.ts'
import type { Turn } from '../turn.ts'

/**
 * The id may hold letters, digits, underscores and hyphens: "(page:storm-1)" captures "storm-1".
 * Without the g flag, exec keeps no position between calls.
 */
const NAMED = /\(page:([\w-]+)\)/

/** Does the wish as far as a page of this kind can hold it; null when it can't. */
function changed({ page, held }: KeptPage, wish: string): Partial<PageContent> | null {
  const sentence = wish.charAt(0).toUpperCase() + wish.slice(1)
  if (page.kind === 'page') return { content: `${held.content.trimEnd()}\n\n${sentence}` }
  // Missing data becomes null, which the optional chaining below tolerates. Text that isn't valid
  // JSON throws.
  const data = JSON.parse(held.data ?? 'null')
  if (page.kind === 'slides' && Array.isArray(data?.slides))
    return { data: JSON.stringify({ ...data, slides: [...data.slides, { title: sentence }] }) }
  // Only the first sheet is edited. Other kinds of page get an empty list here, so sheet is
  // undefined and the result is null.
  const [sheet] = page.kind === 'sheet' ? (data?.sheets ?? []) : []
  if (!sheet) return null
  // The new row follows the highest used one, so gaps aren't filled: rows 0, 2 and 5 give 6. The
  // -1 makes a sheet without cells start at row 0, where Math.max of nothing would be -Infinity.
  const row = Math.max(-1, ...sheet.cells.map(({ r }: { r: number }) => r)) + 1
  // Changing the sheet in place doesn't touch the stored page, because data was parsed from text
  // just above.
  sheet.cells.push({ r: row, c: 0, v: sentence })
  return { data: JSON.stringify(data) }
}

async function callSpace(turn: Turn, tool: string, input: Record<string, unknown>, output: string) {
  await turn.work({ do: 'use', server: 'tarn', tool, input, output }, 700)
}

export const pages: readonly Script[] = [
  {
    words: ['write a page', 'new page', '写一个文档', '新建文档'],
    shows: 'creates a page in your space',
    async run(turn) {
      const title = 'Storm checklist'
      const content = checklist
      const { page } = turn.place.workspace.space.create(
        { title, content, sourceThreadId: turn.thread.id },
        'agent',
      )
      await callSpace(turn, 'create_page', { title }, `Created ${page.id}`)
      await turn.say(`**${title}** is in your space now. Tell me what to change, here or on the page.`)
    },
  },
  {
    words: ['page:'],
    shows:
      'edits a page when you use “Ask Tarn to edit” there; if you write “suggest”, it only proposes the edit',
    async run(turn) {
      const { space } = turn.place.workspace
      const { text } = turn.prompt
      const id = NAMED.exec(text)?.[1] ?? ''
      const kept = space.now.pages.find(({ page }) => page.id === id)
      if (!kept) {
        await turn.say('I can’t find that page. Was it deleted?')
        return
      }
      const { page } = kept
      await callSpace(turn, 'read_page', { pageId: id }, kept.held.content || 'A page with data.')
      // Keeps what follows the reference; 7 counts "(page:" and ")". In "See (page:ab) add a line"
      // the reference starts at 4, so the wish is cut from 4 + 2 + 7 = 13 and trimmed to "add a
      // line".
      const wish = text.slice(text.indexOf(`(page:${id})`) + id.length + 7).trim()
      if (!wish) {
        await turn.say(`What should I do with **${page.title}**?`)
        return
      }
      if (page.kind === 'page' && /\bsuggest|建议/i.test(wish)) {
        const ops: DraftOp[] = [{ kind: 'insert', markdown: wish.replace(/^.*?(?:suggest|建议)\W*/is, '') }]
        const draft = {
          id: `draft-${turn.id}`,
          status: 'open' as const,
          createdAt: turn.place.workspace.at(),
          ops,
        }
        // Appends to the drafts the page has at this moment and leaves its content alone.
        space.replace(id, now => ({ ...now, drafts: [...now.drafts, draft] }))
        await callSpace(turn, 'suggest_edit', { pageId: id, ops }, 'Suggested')
        await turn.say(`I added a suggestion to **${page.title}**. You can accept or discard it there.`)
        return
      }
      // The page is fetched again because the tool call above was awaited. The edit then builds on
      // the current content and not on the older kept.
      const held = changed(space.page(id), wish)
      if (!held) {
        await turn.say(`**${page.title}** can only be edited on the computer for now.`)
        return
      }
      space.change(id, { author: 'agent', operation: 'update', held })
      await callSpace(turn, 'update_page', { pageId: id }, 'Updated')
      await turn.say(`Done. I’ve updated **${page.title}**.`)
    },
  },
]

/**
 * Declared below the scripts that use it. That works because run reads it only when called, after
 * the whole module has been evaluated.
 */
const checklist = `Before a storm, in this order:

- [ ] Bring the flag in
- [ ] Close the shutters on the sea side
- [ ] Fill the lamp's reserve battery
- [ ] Tell the harbour master who stays in the tower

Afterwards, record any damage in the night log.`
